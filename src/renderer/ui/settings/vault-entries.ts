/*
 * Loads the entries of one vault place under a key of its own, without persisting them, and
 * rewords one known failure for the person.
 */
import { messageOf } from "../../../shared/scrub.ts";
import { type Remote, useRemote } from "../../app/surroundings/remote.ts";
import type { VaultEntry, VaultPlace, VaultSource } from "../entry/person-vault.ts";

/**
 * Compared with the whole message, so it must match the text to the letter; otherwise the raw
 * message is shown.
 */
const notOffered = "云端还不支持这个操作";

/** What is kept in one place of the vault. */
export const useVaultEntries = (place: VaultPlace, source: VaultSource): Remote<VaultEntry[]> =>
  useRemote(
    `vault:${place}`,
    async () => {
      try {
        return await source.list();
      } catch (error) {
        const message = messageOf(error);
        throw new Error(message === notOffered ? "云端还不支持保险库，先在「电脑」页更新一次" : message);
      }
    },
    { persist: false },
  );
