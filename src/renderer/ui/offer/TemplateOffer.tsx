import { useEffect, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import type { Blueprint } from "../../app/store/ops.ts";
import { useOps } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Confirm } from "../kit/Confirm.tsx";
import { brings } from "./brings.ts";
import styles from "./TemplateOffer.module.css";

export interface TemplateOfferProps {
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
  const [template, setTemplate] = useState<Blueprint>();
  const [missing, setMissing] = useState("");
  const { busy, problem, act } = useActing();

  useEffect(() => {
    let open = true;
    store.fetchTemplate(code).then(
      (found) => open && setTemplate(found),
      (error) => open && setMissing(messageOf(error) || "没取到这个模板"),
    );
    return () => {
      open = false;
    };
  }, [store, code]);

  const wrong = (missing || problem) && (
    <p className={styles.problem} role="alert">
      {missing || problem}
    </p>
  );
  if (!template) {
    return (
      <Confirm title="打开模板" action="关闭" unasked onConfirm={onClose} onCancel={onClose}>
        {wrong || "正在取模板…"}
      </Confirm>
    );
  }

  const install = async () => {
    const { id, problems } = await store.installTemplate(template);
    if (problems.length > 0)
      store.fault(id, `「${template.name}」装好了，有几样没带过来：${problems.join("；")}`);
    return id;
  };
  const parts = brings(template);
  return (
    <Confirm
      face={<Avatar look={template.look} size={44} />}
      title={`装上模板「${template.name}」？`}
      action="装上"
      unasked
      busy={busy !== ""}
      onConfirm={() => void act("install", install, onInstalled)}
      onCancel={onClose}
    >
      {wrong || (
        <div className={styles.content}>
          {template.about && <p className={styles.about}>{template.about}</p>}
          {parts && <p>带着：{parts}</p>}
          <p>会新建一个你自己的 Bot，不带作者的对话、记忆和连接的应用。</p>
        </div>
      )}
    </Confirm>
  );
}
