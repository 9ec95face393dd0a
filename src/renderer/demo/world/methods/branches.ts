/*
 * Lets a conversation go back to an earlier message and move between the versions that arise from
 * this. Both rewinding and switching first store the present messages in the session's versions,
 * under the id of the last one, and then replace them. The list shows the current version first,
 * then the stored ones that it doesn't already contain.
 */
import { worded } from "../../../../shared/read.ts";
import { base64 } from "../../../app/model/attachments.ts";
import { inboundBytes } from "../media.ts";
import { type Stored, textOfDemo } from "../message.ts";
import type { Methods, Params, Realm } from "../realm.ts";
import { replaceAll, type Session, sessionOf } from "../sessions.ts";

/** A version of a conversation is named by its last message. */
const leafOf = (session: Session, messages: readonly Stored[]): string =>
  messages.at(-1)?.id ?? `${session.agentId}-leaf-0`;

export function branchMethods(realm: Realm): Methods {
  const { clock } = realm;
  const sessionIn = ({ sessionKey }: Params) => sessionOf(realm, worded(sessionKey));

  // An empty conversation isn't stored, as it has no last message to be named by.
  function keepVersion(session: Session): void {
    if (session.messages.length > 0)
      session.versions.set(leafOf(session, session.messages), session.messages);
  }

  return {
    "sessions.branches.list"(params) {
      const session = sessionIn(params);
      const row = (messages: readonly Stored[], active: boolean) => ({
        leafEntryId: leafOf(session, messages),
        headline: textOfDemo(messages.at(-1)).slice(0, 60),
        messageCount: messages.length,
        updatedAt: new Date(messages.at(-1)?.timestamp ?? clock.now()).toISOString(),
        active,
      });
      // Rewinding m1 to m4 at m3 leaves m1 and m2, so the version ending in m4 is listed. After
      // switching back, the one ending in m2 is left out, because m2 is part of the current
      // messages again.
      const now = new Set(session.messages.map(({ id }) => id));
      // A version that the conversation has since gone on from is no version of its own.
      const others = [...session.versions].filter(([leaf]) => !now.has(leaf));
      return {
        branches: [row(session.messages, true), ...others.map(([, messages]) => row(messages, false))],
      };
    },

    "sessions.rewind"(params) {
      const session = sessionIn(params);
      // An unknown id gives -1, where the array holds nothing, so the check below catches it.
      const place = session.messages.findIndex(({ id }) => id === params.entryId);
      const message = session.messages[place];
      if (!message) throw new Error("找不到这条消息");
      // Must come before the cut, or the messages from this place on would be lost.
      keepVersion(session);
      // The chosen message goes as well; its text and files are handed back for the editor.
      replaceAll(session, session.messages.slice(0, place));
      const pictures = (message.__vezuzido?.media ?? []).flatMap(({ url, contentType }) => {
        const bytes = inboundBytes(realm, url);
        // A file whose bytes can't be found is left out instead of failing the rewind.
        return bytes ? [{ mimeType: contentType, data: base64(bytes) }] : [];
      });
      return { editorText: textOfDemo(message), editorAttachments: pictures };
    },

    "sessions.branches.switch"(params) {
      const session = sessionIn(params);
      // Looked up before anything is stored, so an unknown version leaves the session as it was.
      const messages = session.versions.get(worded(params.leafEntryId));
      if (!messages) throw new Error("没有这一版");
      keepVersion(session);
      replaceAll(session, messages);
      return {};
    },
  };
}
