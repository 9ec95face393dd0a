/*
 * Builds the application menu and sets it anew when something it shows has changed. Two facts
 * decide that: whether an update is ready to install, heard from the updates, and whether a
 * gateway is joined, heard through the function that startMenu returns. Either change rebuilds the
 * whole menu, since the items are plain values that don't follow the state. Settings, the apps
 * page and the update check open their pages by revealing links of the application's own scheme.
 */
import { isJoined } from "../../shared/link.ts";
import type { LinkState } from "../../shared/records.ts";
import type { Desktop, MenuItem, MenuRole } from "../desktop/desktop.ts";
import type { Updates } from "../update/updates.ts";

/**
 * Separators pass through as they are; a tuple without a third entry gives an item whose `keys` is
 * undefined.
 */
const roles = (...items: ([label: string, role: MenuRole, keys?: string] | "separator")[]): MenuItem[] =>
  items.map((item) => (item === "separator" ? item : { label: item[0], role: item[1], keys: item[2] }));

function updateItem(updates: Updates, reveal: (link: string) => void): MenuItem {
  // The phase is read while the menu is being built, so the item stays as it was until startMenu
  // sets the menu again.
  const { phase, next } = updates.updateState();
  if (phase === "ready")
    return {
      label: `重启以安装更新（${next?.version ?? "新版本"}）…`,
      run: () => updates.installUpdate(),
    };
  // The updates page is revealed before the check starts, and the menu doesn't wait for the
  // outcome.
  const run = () => {
    reveal("halvexbot://settings?id=updates");
    void updates.checkUpdate(true);
  };
  return { label: "检查更新…", run };
}

function appMenu(
  name: string,
  reveal: (link: string) => void,
  updates: Updates | null,
  joined: boolean,
): MenuItem[] {
  // Without updates their item is left out altogether, whereas without a gateway the item for
  // connecting apps keeps its place and is only disabled.
  return [
    {
      label: name,
      items: [
        ...roles(["关于 Halvex Bot", "about"]),
        ...(updates ? [updateItem(updates, reveal)] : []),
        "separator",
        { label: "设置…", keys: "Command+,", run: () => reveal("halvexbot://settings") },
        { label: "连接应用…", enabled: joined, run: () => reveal("halvexbot://apps") },
        "separator",
        ...roles(["隐藏 Halvex Bot", "hide"], ["隐藏其他", "hideOthers"], ["全部显示", "unhide"]),
        "separator",
        ...roles(["退出 Halvex Bot", "quit"]),
      ],
    },
    {
      label: "编辑",
      role: "editMenu",
      items: [
        ...roles(
          ["撤销", "undo"],
          ["重做", "redo"],
          "separator",
          ["剪切", "cut"],
          ["复制", "copy"],
          ["粘贴", "paste"],
          ["粘贴并匹配样式", "pasteAndMatchStyle"],
          ["删除", "delete"],
          ["全选", "selectAll"],
          "separator",
        ),
        {
          label: "替换",
          items: roles(
            ["显示替换", "showSubstitutions"],
            "separator",
            ["智能引号", "toggleSmartQuotes"],
            ["智能破折号", "toggleSmartDashes"],
            ["文本替换", "toggleTextReplacement"],
          ),
        },
        { label: "语音", items: roles(["开始朗读", "startSpeaking"], ["停止朗读", "stopSpeaking"]) },
      ],
    },
    {
      label: "显示",
      role: "viewMenu",
      items: roles(
        ["重新载入", "reload"],
        ["强制重新载入", "forceReload"],
        ["开发者工具", "toggleDevTools"],
        "separator",
        ["实际大小", "resetZoom"],
        ["放大", "zoomIn"],
        ["缩小", "zoomOut"],
        "separator",
        ["进入全屏幕", "togglefullscreen"],
      ),
    },
    {
      label: "窗口",
      role: "windowMenu",
      items: roles(
        ["关闭窗口", "close", "Command+W"],
        ["最小化", "minimize"],
        ["缩放", "zoom"],
        "separator",
        ["前置全部窗口", "front"],
      ),
    },
  ];
}

/** Sets the application menu and keeps it true; the answer hears how the link stands. */
export function startMenu(
  desktop: Pick<Desktop, "setMenu">,
  name: string,
  reveal: (link: string) => void,
  updates: Updates | null,
  link: LinkState,
): (link: LinkState) => void {
  let waiting = false;
  let joined = isJoined(link);
  const show = () => desktop.setMenu(appMenu(name, reveal, updates, joined));
  updates?.onUpdate(({ phase }) => {
    // Only entering or leaving "ready" changes the item, so other phases cause no rebuild. With
    // `waiting` false, the first "ready" flips it and shows the menu; a second "ready" finds both
    // sides equal and stops here.
    if ((phase === "ready") === waiting) return;
    waiting = !waiting;
    show();
  });
  // Sets the first menu at once, without waiting for an update or a change of the link.
  show();
  return (now) => {
    // Compares whether the link is joined, not the link state itself, so states that agree on this
    // leave the menu alone. Past this line the two differ, which is why flipping `joined` is
    // enough.
    if (isJoined(now) === joined) return;
    joined = !joined;
    show();
  };
}
