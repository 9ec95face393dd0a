import { shape, string } from "../../../shared/read.ts";
import { visible } from "../../../shared/visible.ts";
import { draftKey, draftMessage, draftSenders, mailAddress } from "../../app/model/mail-drafts.ts";
import { kept } from "../../app/surroundings/kept.ts";
import { alone, pageLocks } from "../../app/surroundings/locks.ts";
import { thisPage, write } from "../../app/surroundings/surroundings.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Copy } from "../kit/Copy.tsx";
import { TextArea, useWritten } from "../kit/Field.tsx";
import { usePage } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import styles from "./Draft.module.css";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame, Head } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";

const readMail = shape({ subject: string, text: string });

/** A message that the Bot wrote for the person to send, or to let the Bot send. */
export function DraftCard({ card, place: { live, send, goOn, answer } }: CardProps<"draft">) {
  const { host } = usePage();
  const { to, via } = card;
  const sender = card.send && draftSenders[card.send];
  const [{ subject, text }, edit] = useWords("mail", { subject: card.subject, text: card.text }, readMail);
  // Each time that it is handed over there stands something else.
  const mark = kept.getItem(draftKey(card));
  const [handed, setHanded] = useWords("handed", false);
  const sent = handed || answer !== undefined;
  const { act } = useActing();
  const settled = useSettled(live, to, sender);
  const [frame, leads] = useBeginning();
  const open = sender !== undefined && live && !sent;
  const [written, writing] = useWritten();
  const editable = open || (written && !sent);
  const mail = sender === undefined ? mailAddress(card, subject, text) : undefined;

  async function hand(sender: string) {
    // Whoever comes back meanwhile must not send it again.
    setHanded(true);
    goOn?.();
    // So does another window in which it is pressed.
    await alone(pageLocks, draftKey(card), async () => {
      await kept.catchUp(draftKey(card));
      if (kept.getItem(draftKey(card)) !== mark) return;
      // Without the permission the Bot asks once more before it sends.
      await host.call("halvex.draft.approve", { to, subject, text }).catch(() => {});
      write(kept, draftKey(card), String(thisPage.clock.now()));
      send(draftMessage(sender, to, subject, text));
      await kept.saved();
    });
    // The message itself tells from now on whether it got there.
    setHanded(false);
  }

  return (
    <Frame label="草稿" ref={frame} {...writing}>
      <Head
        mark="pencil"
        title={sent ? "草稿 · 已交给 Bot 发送" : "草稿"}
        note={
          joined(to && `发给 ${visible(to)}`, (sender ?? via) && `通过 ${sender ?? via}`) ||
          "复制后自己发出去"
        }
      />
      {editable && (card.subject || card.send === "gmail") ? (
        <TextArea
          rows={1}
          value={subject}
          placeholder="主题"
          aria-label="主题"
          className={styles.line}
          onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
          onChange={(event) => edit({ text, subject: event.target.value.replace(/\s*\n\s*/g, " ") })}
        />
      ) : (
        subject && <b className={styles.subject}>{subject}</b>
      )}
      {editable ? (
        <TextArea
          value={text}
          aria-label="正文"
          className={styles.body}
          onChange={(event) => edit({ subject, text: event.target.value })}
        />
      ) : (
        <p className={styles.text}>{text}</p>
      )}
      <Actions>
        {editable && (
          <Button
            tone="main"
            disabled={!open || !text.trim()}
            early={!settled}
            onClick={() => leads() || act("send", () => hand(sender!))}
          >
            发送
          </Button>
        )}
        <Copy tone={editable ? "quiet" : "main"} text={subject ? `${subject}\n\n${text}` : text}>
          拷贝
        </Copy>
        {mail && (
          <a className={styles.mail} href={mail} target="_blank" rel="noreferrer">
            在邮件里打开
          </a>
        )}
      </Actions>
    </Frame>
  );
}
