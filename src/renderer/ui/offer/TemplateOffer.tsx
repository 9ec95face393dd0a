/*
 * Fetches a shared template by its code, shows what it holds in a confirmation dialog and installs
 * it once the person agrees. The first template that arrives is kept in state, and the title, the
 * texts and the installation all work from that copy. The exported component keys the inner one by
 * code, so another code starts with fresh state. A guest sees the same content, but gets a close
 * button and no button to install.
 */
import { useState } from "react";
import { ownersOnly } from "../../../shared/scrub.ts";
import { quotable, quotation, visible } from "../../../shared/visible.ts";
import type { Blueprint } from "../../app/model/template.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Whole } from "../cards/parts/Whole.tsx";
import { useSettled } from "../cards/settled.ts";
import { Texts } from "../cards/template/Texts.tsx";
import { textsIn } from "../cards/template/texts.ts";
import { unfold } from "../cards/unread.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Confirm } from "../kit/Confirm.tsx";
import { useMember } from "../kit/page.ts";
import { brings } from "./brings.ts";
import styles from "./TemplateOffer.module.css";

interface TemplateOfferProps {
  /** Names the template at the cloud service. */
  code: string;
  onClose(): void;
  /** The new Bot is there, and the person still waits for it. */
  onInstalled(bot: string): void;
}

/** Asks whether a Bot that somebody shared is to be installed. */
export const TemplateOffer = (props: TemplateOfferProps) => <Offer key={props.code} {...props} />;

function Offer({ code, onClose, onInstalled }: TemplateOfferProps) {
  const store = useOps();
  // The initializer runs once per mount, so the name holds over renders while a later opening gets
  // a new one. It is both the key of the fetch and the prefix of the names below.
  const [opened] = useState(() => `template ${code} ${Date.now()}`);
  const [template, setTemplate] = useState<Blueprint>();
  // What the person reads is what they get, whatever becomes of it meanwhile.
  const { data, error } = useRemote(template ? undefined : opened, () => store.fetchTemplate(code), {
    persist: false,
  });
  // Setting state while rendering makes React render again at once. The check for an earlier
  // template ends that loop, and from then on the fetch gets no key.
  if (data && !template) setTemplate(data);
  const { busy, problem, act } = useActing();
  const guest = useMember();
  // A link may have put it in the place of another one.
  const settled = useSettled(template);

  // A failed fetch and a failed installation share this place; either one replaces the dialog's
  // content.
  const wrong = (error || problem) && (
    <p className={styles.problem} role="alert">
      {error || problem}
    </p>
  );
  if (!template) {
    return (
      <Confirm title="打开模板" back="关闭" onCancel={onClose}>
        {wrong || "正在取模板…"}
      </Confirm>
    );
  }

  const install = async () => {
    const { id, problems } = await store.installTemplate(template);
    // Problems here don't undo the installation: they are reported under the new Bot's id, and the
    // id is still returned.
    if (problems.length > 0)
      store.fault(id, `「${template.name}」装好了，有几样没带过来：${problems.join("；")}`);
    return id;
  };
  const name = quotation(template.name);
  const parts = brings(template);
  const texts = textsIn(template);
  // Names go by position, so the first text gets the opening's name followed by 0. Texts and the
  // check in agree must get the same names.
  const names = texts.map((_, index) => `${opened} ${index}`);
  const agree = () => {
    // Installation starts only if unfold reports nothing for the texts and for the whole, which
    // goes last under its own name.
    if (!unfold([...names, opened].map((id) => ({ id })))) void act("install", install, onInstalled);
  };
  return (
    <Confirm
      face={<Avatar look={template.look} size={44} />}
      title={guest ? `模板${name}` : `装上模板${name}？`}
      action={guest ? undefined : "装上"}
      back={guest ? "关闭" : undefined}
      unasked
      early={!settled}
      busy={busy !== ""}
      onConfirm={agree}
      onCancel={onClose}
    >
      {wrong || (
        <Whole name={opened} className={styles.whole}>
          {template.about && <p className={styles.about}>「{quotable(visible(template.about))}」</p>}
          {parts && <p>带着：{parts}</p>}
          <p>
            {guest
              ? `${ownersOnly}。`
              : "会新建一个你自己的 Bot，不带作者的对话、记忆和连接的应用。它和你别的 Bot 一样，能看你连接的应用、日历、提醒事项和会议记录，和保险库里存了哪些（看不到密码和卡号），不再问你，除非你改过权限。"}
          </p>
          {texts.length > 0 && <Texts texts={texts} names={names} />}
        </Whole>
      )}
    </Confirm>
  );
}
