/*
 * Edits what Bots may do on this computer: automatic review, two lists of written rules, and a
 * switch for each channel. The settings live with the host. They are read once on opening, and
 * each change sends a part of them and takes the host's answer as the new state. Rules keeps only
 * its draft and hands complete lists upward.
 */
import { useEffect, useState } from "react";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { channelInfo } from "../../../src/shared/local.ts";
import type { LocalSettings } from "../../../src/shared/records.ts";
import { useOps } from "../../store/store.ts";
import styles from "./Settings.module.css";

/** What Bots may do on the computer that runs the page. */
export function Permissions() {
  const { host } = useOps();
  // Undefined until the first answer, and the page shows only the waiting text until then. This
  // way no switch shows a guessed position.
  const [local, setLocal] = useState<LocalSettings>();
  // The void makes the effect return undefined; React would take a returned value for a cleanup
  // function.
  useEffect(() => void host.local().then(setLocal, () => {}), [host]);
  if (!local) return <p className={styles.wait}>正在读取…</p>;

  // Nothing is flipped ahead of the answer. If the host refuses, local is untouched and the
  // switches keep showing the last known settings.
  const change = (...args: Parameters<typeof host.setLocal>) =>
    void host.setLocal(...args).then(setLocal, () => {});
  // A rule change sends both lists, with the untouched one spread in, while a channel change
  // carries only its own id. A channel without an entry counts as on, since only an explicit false
  // turns its switch off.
  const { review, rules, channels } = local;
  return (
    <>
      <Group
        title="审批"
        note={
          review
            ? "免问的操作在执行前会让云端再看一眼，看着不对就照样问你。"
            : "关掉之后所有免问规则都不生效，写操作每次都问你。"
        }
      >
        <Row title="自动审核" note="帮你把关被设成免问的操作">
          <Switch label="自动审核" checked={review} onChange={(on) => change({ review: on })} />
        </Row>
      </Group>
      <Rules
        title="始终询问"
        note="写一句话，碰到相关的操作就一定先问你，不管别处怎么设。比如：给「老板」发的信息。"
        placeholder="比如：动「工作」日历里的日程"
        list={rules.ask}
        onChange={(ask) => change({ rules: { ...rules, ask } })}
      />
      <Rules
        title="无需询问直接允许"
        note="写一句话，相关的操作不再问你（发信息、发邮件、删东西这类除外）。比如：在「个人」日历里新建日程。"
        placeholder="比如：在「个人」日历里新建日程"
        list={rules.allow}
        onChange={(allow) => change({ rules: { ...rules, allow } })}
      />
      <Group
        title="这台电脑上 Bot 能用什么"
        note="关掉的那一类，Bot 一用就会被拦下。第一次用某一类时，系统还会弹一次授权。"
      >
        {channelInfo.map(({ id, name, note }) => (
          <Row key={id} title={name} note={note}>
            <Switch
              label={name}
              checked={channels[id] !== false}
              onChange={(on) => change({ channels: { [id]: on } })}
            />
          </Row>
        ))}
      </Group>
    </>
  );
}

interface RulesProps {
  title: string;
  note: string;
  placeholder: string;
  list: readonly string[];
  /**
   * Gets the complete new list, not the added or removed rule.
   */
  onChange(list: string[]): void;
}

/**
 * The limit per list: with 49 rules one more can be added, at 50 the button is disabled and the
 * note appears.
 */
const most = 50;

/** Rules in the person's own words. */
function Rules({ title, note, placeholder, list, onChange }: RulesProps) {
  const [adding, setAdding] = useState(false);
  // Separate from adding, because Escape only hides the field. A half-written rule is there again
  // when it is reopened, and add is what empties it.
  const [typed, setTyped] = useState("");
  const add = () => {
    const rule = typed.trim();
    // A blank rule is ignored and the field stays open.
    if (!rule) return;
    // Builds a new array, since the list belongs to the parent's state and is read-only here.
    onChange([...list, rule]);
    setTyped("");
    setAdding(false);
  };
  // Rules have no id and the same sentence may occur twice, so removal goes by position: taking
  // out index 1 of two equal rules leaves index 0 alone.
  return (
    <Group title={title} note={note}>
      {list.map((rule, index) => (
        <Row key={index} title={rule}>
          <Button
            size={36}
            aria-label={`移除「${rule}」`}
            onClick={() => onChange(list.filter((_, at) => at !== index))}
          >
            移除
          </Button>
        </Row>
      ))}
      {adding ? (
        <Row
          title={
            <Field
              autoFocus
              className={styles.wide}
              aria-label={title}
              placeholder={placeholder}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
              onEnter={add}
              onEscape={() => setAdding(false)}
            />
          }
        />
      ) : (
        <Row title={list.length === 0 && "还没有"} note={list.length >= most && `最多 ${most} 条`}>
          <Button size={36} disabled={list.length >= most} onClick={() => setAdding(true)}>
            添加规则
          </Button>
        </Row>
      )}
    </Group>
  );
}
