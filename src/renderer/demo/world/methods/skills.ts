/*
 * Holds the learned skills and the drafts that wait for a decision. Reading a skill gives out a
 * hash of its content, and a save that sends this back as `base` is refused if the content has
 * changed since. Applying a draft writes into the same map that the listings and reads draw on.
 */
import { worded } from "../../../../shared/read.ts";
import { hash } from "../../../app/model/looks.ts";
import type { Methods, Realm } from "../realm.ts";
import { day, minute } from "../seeds/names.ts";
import { learnedSkills, skillDraft } from "../seeds/skills.ts";

/**
 * With the m flag, ^ and $ match at each line, so the first line that starts with "description: "
 * counts wherever it stands. Without one the description is empty.
 */
const described = (content: string): string => /^description: (.*)$/m.exec(content)?.[1] ?? "";

const fromPlatform = (name: string): string =>
  `---\nname: ${name}\ndescription: 平台自带的说明\n---\n\n# ${name}\n\n平台给每个 Bot 的做事方法。\n`;

export function skillMethods({ scene, clock }: Realm): Methods {
  // A copy, so that saving and archiving leave the imported seed as it is.
  const skills = new Map(learnedSkills);
  // Fixed at the start: a skill saved later under a new name is not in it and shows no use.
  const used = [...skills.keys()];
  let drafts = scene === "pending" ? [{ ...skillDraft, createdAtMs: clock.now() - 10 * minute }] : [];

  const hashOf = (content: string) => `${hash(content)}`;

  function settleDraft(id: unknown, apply: boolean): object {
    // Either decision takes the draft off the list, so a second one for the same id throws.
    const draft = drafts.find((one) => one.id === id);
    if (!draft) throw new Error("这份草稿已经处理过了");
    drafts = drafts.filter((one) => one !== draft);
    if (apply) skills.set(draft.skillName, draft.content);
    return {};
  }

  return {
    "skills.status": () => ({
      skills: [
        {
          name: "getting-started",
          description: "和新主人的第一次对话：先弄清要什么，再交第一件事",
          source: "vezuzido-workspace",
        },
        ...[...skills].map(([name, content]) => ({
          name,
          description: described(content),
          source: "vezuzido-workshop",
        })),
        {
          name: "halvex-office",
          description: "Read before making or editing Word, Excel or PowerPoint files",
          source: "vezuzido-extra",
        },
        {
          name: "halvex-research",
          description: "Read before looking things up on the web",
          source: "vezuzido-extra",
        },
        {
          name: "weather",
          description: "查天气",
          source: "vezuzido-bundled",
          blockedByAllowlist: true,
          eligible: false,
        },
      ],
    }),

    "halvex.skills.read"({ name }) {
      const id = worded(name);
      const learned = skills.get(id);
      const content = learned ?? fromPlatform(id);
      const platform = id.startsWith("halvex-");
      // A learned skill counts as learned whatever its name, but the "halvex-" prefix alone
      // decides that it cannot be edited.
      const kind = learned !== undefined ? "learned" : platform ? "platform" : "workspace";
      return { name: id, kind, content, hash: hashOf(content), editable: !platform };
    },

    "halvex.skills.save"({ name, content, create, base }) {
      const id = worded(name);
      const before = skills.get(id);
      if (create === true && before !== undefined) throw new Error(`已经有一个叫 ${id} 的技能了，换个名字`);
      // For a name not yet saved, the comparison uses the same generated text that the read call
      // gave out, so a first edit based on it goes through.
      if (typeof base === "string" && base !== hashOf(before ?? fromPlatform(id)))
        throw new Error("这个技能刚刚在别处改过了，重新打开再改");
      skills.set(id, worded(content));
      return { name: id, kind: "learned" };
    },

    "skills.workshop.list": () => ({
      skills: [...skills.keys()].map((name) => {
        // The first two seeds get 12 and 3 uses, the last of them one and two days ago; any
        // further seed gets 0.
        const place = used.indexOf(name);
        return place < 0
          ? { name, useCount: 0 }
          : { name, useCount: [12, 3][place] ?? 0, lastUsedAtMs: clock.now() - (place + 1) * day };
      }),
      drafts: drafts.map(({ content: _, ...draft }) => draft),
    }),

    "skills.workshop.read": ({ name, draftId }) => ({
      content: drafts.find(({ id }) => id === draftId)?.content ?? skills.get(worded(name)) ?? "",
    }),

    "skills.workshop.applyDraft": ({ draftId }) => settleDraft(draftId, true),
    "skills.workshop.discardDraft": ({ draftId }) => settleDraft(draftId, false),

    "skills.workshop.archive"({ name }) {
      skills.delete(worded(name));
      return {};
    },
  };
}
