/*
 * Plays a tidying of the downloads folder that hangs on the person's consent. Three commands are
 * put to the person as cards through realm.ask, and the answer to the last one chooses the closing
 * words. The reply's steps run by the clock while that answer comes as a promise, so the two meet
 * in `agreed`, which the closing step looks at again and again.
 */
import { type Reply, type Script, said } from "../runs.ts";

const moved = "下载文件夹整理好了：12 个安装包挪进了「安装包」文件夹。";
const untouched = "好，安装包我没有动，都还在下载文件夹里。";

const commands = {
  dl1: "ls -lh ~/Downloads",
  dl2: "du -sh ~/Downloads/* | sort -rh | head -5",
  dl3: "mkdir -p ~/Downloads/安装包 && mv ~/Downloads/*.dmg ~/Downloads/安装包/",
};

function ask({ realm, session }: Reply, id: keyof typeof commands): Promise<boolean> {
  const card = {
    id,
    sessionKey: session.key,
    command: "shell.run",
    category: "shell",
    title: "在你的电脑上运行命令",
    code: commands[id],
    pause: "「在这台电脑上执行」设的是每次询问",
    settings: "this-mac",
    mustAsk: false,
    expiresAt: realm.clock.now() + 120_000,
  };
  // Without anybody to ask, the answer is no, and the script says that nothing was moved.
  return realm.ask?.(card) ?? Promise.resolve(false);
}

/** Asks before each command on the person's computer, and says what really became of it. */
export const tidyDownloads: Script = (reply) => {
  // Stays undefined until dl3 is answered, which keeps "not yet" apart from a plain no.
  let agreed: boolean | undefined;

  // Looks from 14 000 ms on and every 300 ms after that: an answer that comes at 14 450 ms is told
  // at 14 600. The end is put in line only together with the words, so the run stays open while
  // the question does.
  function conclude(ms: number): void {
    reply.at(ms, () => {
      if (agreed === undefined) {
        conclude(ms + 300);
        return;
      }
      reply.write(said(agreed ? moved : untouched));
      reply.end(ms);
    });
  }

  reply.at(600, () =>
    reply.toolStart("n1", "nodes", {
      action: "invoke",
      invokeCommand: "shell.run",
      invokeParamsJson: JSON.stringify({ step: "看看下载文件夹里有什么" }),
    }),
  );
  // The answers to dl1 and dl2 are not used; only dl3, the command that moves files, decides.
  reply.at(900, () => void ask(reply, "dl1"));
  reply.at(1000, () => void ask(reply, "dl2"));
  reply.at(9000, () => {
    void ask(reply, "dl3").then((answer) => {
      agreed = answer;
    });
  });
  conclude(14_000);
};
