/*
 * Holds a Bot's profile in one sheet and switches it between five pages. The current page picks
 * the title, the back action, the button at the end and the body. The edits live here, above the
 * pages, so that the edit and avatar pages work on the same draft. The sheet also carries the menu
 * and the questions asked before sharing or deleting.
 */
import { useEffect, useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { Button, IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { leave } from "../../../src/renderer/ui/kit/layers.ts";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { useStore } from "../../store/store.ts";
import { DeleteEntry } from "../kit/entry.tsx";
import { MessageMenu } from "../kit/MessageMenu.tsx";
import { MoreButton } from "../kit/MoreButton.tsx";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import { BotEdit, BotLook } from "./BotEdit.tsx";
import { BotHome } from "./BotHome.tsx";
import { useEdits } from "./edits.ts";
import { Files } from "./Files.tsx";
import { Routines } from "./Routines.tsx";

type ProfilePage = "home" | "edit" | "avatar" | "files" | "routines";

/**
 * The home page has no title because it shows the Bot's name itself.
 */
const titles: Readonly<Record<ProfilePage, string | undefined>> = {
  home: undefined,
  edit: "编辑 Bot",
  avatar: "头像",
  files: "资料库",
  routines: "定时任务",
};

/**
 * Sent to the Bot as an ordinary message, so these words are the whole request for a template.
 */
const makeTemplate =
  "把你自己做成一个可以分享的模板给我看看，先不要发布。顺便说一下模板里会带哪些东西、不带哪些。";

interface BotProfileProps {
  bot: Bot;
  first: ProfilePage;
  /** Goes on in its chat. */
  onTalk(): void;
  onClose(): void;
}

/** A Bot's name, look, job, files and routines. */
export function BotProfile({ bot, first, onTalk, onClose }: BotProfileProps) {
  const { id } = bot;
  const member = useMember();
  const [{ primary, ready }, store] = useStore(({ defaultId, link }) => ({
    primary: defaultId === id,
    ready: link.phase === "ready",
  }));
  // first only sets the starting page. A later change of that prop does not move an open sheet.
  const [page, setPage] = useState(first);
  const edits = useEdits(bot);
  const [menu, setMenu] = useState<Point>();
  const [asking, ask] = useState<"share" | "remove">();

  // Runs again when the link becomes ready, so a profile opened while offline is loaded once
  // connected, and loaded anew after a reconnect.
  useEffect(() => {
    if (ready) void store.loadProfile(id);
  }, [store, id, ready]);

  const editing = page === "edit" || page === "avatar";
  const back = {
    home: undefined,
    // The drop and the move home sit in the callback, so they happen only when leave runs it. A
    // draft that is being saved is kept.
    edit: () =>
      leave(() => {
        if (!edits.saving) edits.drop();
        setPage("home");
      }),
    // Goes back without dropping, since the look belongs to the draft that the edit page will
    // save.
    avatar: () => setPage("edit"),
    files: () => setPage("home"),
    routines: () => setPage("home"),
  }[page];
  const done = (label: string, onClick: () => void) => (
    <Button size={36} tone="main" disabled={edits.saving} onClick={onClick}>
      {label}
    </Button>
  );
  // Only the button on the edit page saves, and it goes home through the callback given to save.
  // The one on the avatar page just returns to the edit page with the draft kept.
  const end = {
    home: (
      <>
        {!member && (
          <IconButton name="share" label="分享为模板" size={44} iconSize={18} onClick={() => ask("share")} />
        )}
        <MoreButton reach={110} onOpen={setMenu} />
      </>
    ),
    edit: done(edits.saving ? "保存中…" : "完成", () => void edits.save(() => setPage("home"))),
    avatar: done("完成", () => setPage("edit")),
    files: undefined,
    routines: undefined,
  }[page];

  // Members get neither sharing, editing nor deleting. The primary Bot cannot be deleted by anyone
  // from this menu, so for it the second group is empty.
  return (
    <PhoneSheet
      label={`${bot.name} 的资料`}
      title={titles[page]}
      page={page}
      onBack={back}
      onClose={() => {
        // Closing from the edit or avatar page discards the draft, except during a save, which is
        // left to finish with it.
        if (editing && !edits.saving) edits.drop();
        onClose();
      }}
      unsaved={editing && edits.unsaved}
      end={end}
    >
      {page === "home" && (
        <BotHome bot={bot} onPage={setPage} onEdit={member ? undefined : () => setPage("edit")} />
      )}
      {page === "edit" && <BotEdit edits={edits} onAvatar={() => setPage("avatar")} />}
      {page === "avatar" && <BotLook id={id} primary={primary} edits={edits} />}
      {page === "files" && <Files bot={id} />}
      {page === "routines" && <Routines bot={id} onTalk={onTalk} />}

      {menu && (
        <MessageMenu
          at={menu}
          onClose={() => setMenu(undefined)}
          groups={[
            [{ icon: "copy", label: "复制 ID", run: () => void store.host.copy(keyOf(id)) }],
            member || primary
              ? []
              : [{ icon: "trash", label: "删除 Bot", danger: true, run: () => ask("remove") }],
          ]}
        />
      )}
      {asking === "share" && (
        <Confirm
          title="分享为模板？"
          action="继续"
          onCancel={() => ask(undefined)}
          onConfirm={() => {
            // Not awaited, so the chat opens at once and the answer is to be seen there.
            void store.send(id, makeTemplate);
            onTalk();
          }}
        >
          它会根据自己的规则、记忆、技能和定时任务做一份模板，在聊天里给你看，先不发布。
        </Confirm>
      )}
      {asking === "remove" && <DeleteEntry bot={bot} onClose={() => ask(undefined)} />}
    </PhoneSheet>
  );
}
