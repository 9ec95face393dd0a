type Step = "重试" | "换个工具" | "问用户" | "停下";

/** What a Bot had better do after each failure; some come from the screen helper alone. */
const steps: Readonly<Record<string, readonly [Step, hint: string]>> = {
  INVALID_INPUT: ["重试", "按上面说的改参数再调一次，这次什么都没执行"],
  NO_DIRECTORY: ["重试", "换一个存在的目录再调，这次什么都没执行"],
  NO_JOB: ["重试", "jobId 不对，用 shell.run 返回的那个"],
  UNAVAILABLE: ["重试", "过一会儿再调一次；连着失败就告诉用户他的设备没连上"],
  STALE_SNAPSHOT: [
    "换个工具",
    "坐标是按最近一次 screen_observe 算的：先重新 observe，再用新的 snapshotId 做这一步",
  ],
  NOT_FOUND: [
    "换个工具",
    "先用 screen_find 按文字找这个元素（或 screen_observe 重新看一次），用找到的 ref 再做",
  ],
  NO_TARGET: ["换个工具", "先用 screen_observe 重新看一次，按新的位置找，这次没有点"],
  NO_FOCUSED_FIELD: [
    "换个工具",
    "先用 screen_act 的 focus 或点一下输入框，再打字；能用 setValue 就用 setValue",
  ],
  LEASE_REQUIRED: ["换个工具", "先用 screen.control 的 start 请用户同意接管，同意后再做"],
  NO_CHAT: ["换个工具", "先用 messages.chats 找到对话，用它返回的 chat"],
  NO_RECIPIENT: ["换个工具", "先用 messages.chats 确认收件人，或者请用户给出号码"],
  BUSY: ["换个工具", "上一条命令还在跑，先用 shell.wait 等它或 shell.cancel 停掉"],
  CHANNEL_OFF: [
    "问用户",
    "用户关掉了这一类能力，不要重试，也不要让他去开系统权限；告诉他需要的话在 Halvex Bot 的设置 / 权限里打开，或者给他一个自己动手的办法",
  ],
  PERMISSION_MISSING: [
    "问用户",
    "缺系统权限：用户已经看过授权卡还没开，或者是例行在自动跑没人能点。这一轮别再调 screen 工具，照上面说的告诉用户，他说开好了再调",
  ],
  HELPER_MISSING: [
    "问用户",
    "这台 Mac 上的 Halvex Bot 缺了「Halvex Bot Computer Use」，请用户重新安装 Halvex Bot",
  ],
  HELPER_NOT_RUNNING: ["重试", "读屏小程序还没起来，过一会儿再调一次；连着失败就告诉用户"],
  HELPER_UNREACHABLE: ["重试", "过一会儿再调一次；连着失败就告诉用户重开 Halvex Bot"],
  HELPER_CLOSED: ["换个工具", "先用 screen_observe 看这一步做没做成，再决定要不要重做"],
  PEER_NOT_PERMITTED: ["问用户", "读屏小程序只认 Halvex Bot 主程序，请用户重开或重装 Halvex Bot"],
  PERMISSION_UNDECLARED: ["问用户", "不是用户拒绝的，请用户更新 App，不要让他去批准什么"],
  NOT_ALLOWED: ["问用户", "用户还没允许，或者他不在设备前；照实告诉他，不要重试"],
  DENIED: ["问用户", "用户这次没同意，不要马上再试，问他想怎么做"],
  TIMEOUT: ["问用户", "用户没有及时回应，可能不在设备前；告诉他没有执行"],
  NO_ACCOUNT: ["问用户", "请用户先在「邮件」里登录邮箱"],
  OFF_LIMITS: ["问用户", "这个 app 不让 Bot 操作，请用户自己做这一步，不要换个办法绕过去"],
  UNKNOWN_TOOL: ["问用户", "用户的 App 太旧，请他更新"],
  LEASE_LOST: ["停下", "用户收回了控制，这一轮不要再调任何操作屏幕的工具，告诉他做到哪一步了"],
  PAUSED: ["停下", "用户暂停了 Bot 对这台电脑的操作，这一轮不要再调操作屏幕的工具"],
  NO_VAULT: ["问用户", "这台 Mac 上没有这个 Obsidian 库，照上面列出的库名再试，或者告诉用户"],
  NO_MEETING: [
    "换个工具",
    "现在没有在记的会议，或者 id 不对：先用 meeting.status / meeting.list 看，要开始记就用 meeting.start",
  ],
  NO_NOTE: [
    "换个工具",
    "先用对应的 search 工具（notes.search / obsidian.search）重新找，用它返回的 id 或路径",
  ],
  TOOL_OFF: [
    "问用户",
    "用户把这个工具设成了禁止，不要重试；告诉他需要的话在 Halvex Bot 的设置 / 权限里改，或者给他一个自己动手的办法",
  ],
  NEVER: ["停下", "用户设了以后都不允许，除非他自己去设置里改回来，不要再试"],
};

/** Adds the next step to a failure's words, once. */
export function annotate(code: string, message: string): string {
  const row = Object.hasOwn(steps, code) ? steps[code] : undefined;
  return row && !message.includes("下一步：") ? `${message}\n下一步：${row[0]}——${row[1]}` : message;
}
