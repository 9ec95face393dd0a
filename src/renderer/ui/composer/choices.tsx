/*
 * Works out what the composer offers while a "/" command or an "@" name is typed. The slash text
 * comes from the caller and the name query from the editor through `onQuery`; both are matched
 * into one list, which `useOffers` gets along with what to do on taking or refusing. Commands go
 * before names, so the two never mix. Query, refusal and skill names each remember their chat, so
 * nothing carries over to another.
 */
import { type RefObject, useEffect, useMemo, useState } from "react";
import { record, records, worded } from "../../../shared/read.ts";
import type { Bot } from "../../app/model/bots.ts";
import type { MentionTarget } from "../../app/model/draft.ts";
import { useDraft, useOps, useStore } from "../../app/store/store.ts";
import type { SlashCommand } from "../editor/Buttons.tsx";
import type { EditorHandle } from "../editor/Editor.tsx";
import { labelOf, matching, mentionOption, targetsOf } from "../editor/mentions.tsx";
import type { Option } from "../editor/Options.tsx";
import { type Offers, useOffers } from "../editor/offers.ts";
import { Icon } from "../kit/Icon.tsx";
import { useApps } from "../message/apps.ts";
import { beginning, skillCommand } from "./commands.ts";

/** What the person may choose instead of typing on, and the keys that do it. */
interface Choices extends Offers {
  targets: readonly MentionTarget[];
  /** It offers names. */
  naming: boolean;
  onQuery(query?: string): void;
}

interface Asking {
  bot: Bot;
  commands: readonly SlashCommand[];
  /** The command that is being typed. */
  slash?: string;
  editor: RefObject<EditorHandle | null>;
}

export function useChoices({ bot, commands, slash, editor }: Asking): Choices {
  const [asked, ask] = useState<{ chat: string; query?: string }>();
  const query = asked?.chat === bot.id ? asked.query : undefined;
  const [refused, refuse] = useState<{ chat: string; draft: string }>();
  // A refusal holds until that chat's draft differs from the text it was made on, even while
  // another chat is open.
  const over = useDraft(refused?.chat ?? "", (draft) => refused !== undefined && draft !== refused.draft);
  const [{ bots, ready }, store] = useStore(({ bots, link }) => ({ bots, ready: link.phase === "ready" }));
  // Set while rendering; it does not loop, since without a refusal `over` is false.
  if (over) refuse(undefined);
  const closed = refused?.chat === bot.id && !over;
  const apps = useApps(store.host, query !== undefined && ready);
  const targets = useMemo(() => targetsOf(bot, bots, apps), [bot, bots, apps]);
  const skills = useSkills(bot.id, slash !== undefined && ready);

  const write = (draft: string) => store.draft(bot.id, draft);
  const offered =
    slash === undefined || closed
      ? []
      : beginning([...commands, ...skills.map((skill) => skillCommand(skill, write))], slash);
  // Names give way as soon as one command matches, so at most one of the two lists is filled.
  const named = query === undefined || closed || offered.length > 0 ? [] : matching(targets, query);

  const options =
    offered.length > 0
      ? offered.map(commandOption)
      : named.map((target) => mentionOption(target, labelOf(target, targets)));
  const onTake = (at: number) => {
    if (named[at]) editor.current?.mention(named[at]);
    if (!offered[at]) return;
    // Emptied before the command runs: a skill's command writes its own opening words, which
    // clearing afterwards would wipe out.
    write("");
    offered[at].run();
  };
  const offers = useOffers({
    label: offered.length > 0 ? "命令" : "提到",
    options,
    among: `${bot.id} ${slash === undefined ? `@${query}` : `/${slash}`}`,
    onTake,
    onRefuse: () => refuse({ chat: bot.id, draft: store.snapshot().drafts[bot.id] ?? "" }),
  });

  return {
    ...offers,
    targets,
    // The same query again gives back the old object, so React sees no new state.
    onQuery: (next) =>
      ask((last) => (last?.chat === bot.id && last.query === next ? last : { chat: bot.id, query: next })),
    naming: named.length > 0,
  };
}

const noSkills: readonly string[] = [];

/** The names of a Bot's skills, asked for each time that a command is begun. */
function useSkills(bot: string, wanted: boolean): readonly string[] {
  const [known, setKnown] = useState({ bot, names: noSkills });
  const { host } = useOps();
  useEffect(() => {
    if (!wanted) return;
    // An answer that comes after the chat changed or the command ended is dropped; a failed call
    // leaves the names as they were.
    let current = true;
    host.call("skills.workshop.list", { agentId: bot }).then(
      (answer) => {
        const names = records(record(answer).skills).map(({ name }) => worded(name));
        if (current) setKnown({ bot, names: names.filter(Boolean) });
      },
      () => {},
    );
    return () => {
      current = false;
    };
  }, [bot, wanted, host]);
  // Until the new chat's answer is there, the names still belong to the former one and are held
  // back.
  return known.bot === bot ? known.names : noSkills;
}

/**
 * The key needs the label too: skills "周报" and "报告" both get the name "-".
 */
const commandOption = ({ name, label, icon }: SlashCommand): Option => ({
  key: `${name} ${label}`,
  face: <Icon name={icon} />,
  name: label,
  note: `/${name}`,
});
