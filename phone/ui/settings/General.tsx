/*
 * Offers two sorts of settings. Theme, send key and notifications are preferences written straight
 * to the store, while the model and time zone belong to the Bots' configuration and are read and
 * changed over the link. Minds handles the second sort: readMinds fetches the values, useChosen
 * holds each choice with its problem, and save writes one and reads everything again. It therefore
 * has waiting and failing states that the preferences don't need.
 */
import { useMemo } from "react";
import { type ConfigChange, changeConfig, readConfig } from "../../../src/renderer/app/configuration.ts";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { useChosen } from "../../../src/renderer/ui/kit/chosen.ts";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { Choice, Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import type { Host } from "../../../src/shared/channels.ts";
import { record, records, string } from "../../../src/shared/read.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Settings.module.css";

/**
 * The const assertion keeps each key a literal type, which lets setPrefs take it as a theme
 * without a cast.
 */
const themes = [
  ["system", "跟随系统"],
  ["light", "浅色"],
  ["dark", "深色"],
] as const;

/** How the page looks and when it tells of replies, and the model and time zone of all Bots. */
export function General() {
  const [{ theme, sendOnMod, notify }, store] = useStore(({ prefs }) => prefs);
  return (
    <>
      <Group title="外观" id="appearance">
        <Row title="主题">
          <div className={styles.themes} role="radiogroup" aria-label="主题">
            {themes.map(([value, label]) => (
              <label key={value}>
                <input
                  type="radio"
                  name="theme"
                  checked={theme === value}
                  onChange={() => store.setPrefs({ theme: value })}
                />
                {label}
              </label>
            ))}
          </div>
        </Row>
        <Row title="发送消息" note={sendOnMod ? "⌘↩ 发送，↩ 换行" : "↩ 发送，⇧↩ 换行"}>
          <Choice
            label="发送消息"
            value={sendOnMod ? "mod" : "enter"}
            options={[
              { value: "enter", label: "↩ 发送" },
              { value: "mod", label: "⌘↩ 发送" },
            ]}
            onChange={(key) => store.setPrefs({ sendOnMod: key === "mod" })}
          />
        </Row>
      </Group>
      <Group title="通知" id="notify">
        <Row title="Bot 回复时通知我" note="只在窗口不在前面时提醒">
          <Switch
            label="Bot 回复时通知我"
            checked={notify}
            onChange={(on) => store.setPrefs({ notify: on })}
          />
        </Row>
      </Group>
      <Minds />
    </>
  );
}

/**
 * An empty model or zone means that the configuration names none.
 */
interface Known {
  model: string;
  zone: string;
  models: readonly { value: string; label: string }[];
}

/**
 * Fetches the configuration first and the model list after it. If either call fails the whole read
 * fails, so the page doesn't get one half without the other.
 */
async function readMinds(host: Host): Promise<Known> {
  const { agents } = (await readConfig(host)).config;
  const { model, userTimezone } = record(record(agents).defaults);
  const answer = record(await host.call("models.list", { view: "configured" }));
  // Brings names to the form "provider/id". Provider "acme" with id "small" gives "acme/small",
  // and an id that already reads "acme/small" is kept, not prefixed twice. With an empty provider
  // the prefix is "" and the id stays as it is. Entries without an id are dropped, and one without
  // a name is labelled by its value.
  const models = records(answer.models).flatMap(({ id, provider, name }) => {
    const prefix = string(provider) && `${string(provider)}/`;
    const value = string(id).startsWith(prefix) ? string(id) : prefix + string(id);
    return string(id) ? [{ value, label: string(name) || value }] : [];
  });
  // The model may be stored as plain text or as an object with a primary field; both are read.
  return { model: string(model) || string(record(model).primary), zone: string(userTimezone), models };
}

/** What all Bots think with, and by which time they live. */
function Minds() {
  const member = useMember();
  const [ready, store] = useStore(({ link }) => link.phase === "ready");
  // There is a key only while the link is ready, so readMinds isn't asked for over a link that is
  // down.
  const {
    data: known,
    error,
    reload,
  } = useRemote(ready ? "minds" : undefined, () => readMinds(store.host), { persist: false, keep: true });
  // The phone travels while the page is open.
  const here = Intl.DateTimeFormat().resolvedOptions().timeZone;

  // Takes just the field being changed, so choosing a zone doesn't send the model along. The
  // reading afterwards brings known in line with what was stored; if the change fails, it is
  // skipped and the error goes on to the caller.
  const save = async (defaults: NonNullable<NonNullable<ConfigChange["agents"]>["defaults"]>) => {
    await changeConfig(store, "通用设置", { agents: { defaults } });
    await reload();
  };
  const { models = [] } = known ?? {};
  const mind = useChosen("model", known?.model ?? "", (primary) => save({ model: { primary } }));
  const clock = useChosen("time zone", known?.zone ?? "", (userTimezone) => save({ userTimezone }));
  const [model, zone] = [mind.shown, clock.shown];
  const problem = mind.problem || clock.problem;
  const listed = models.some(({ value }) => value === model);
  // A model in use that the list lacks is put in front, or the choice would have no option for its
  // own value. With "acme/old" in use and two others listed, there are three options.
  const choices = listed || !model ? models : [{ value: model, label: model }, ...models];
  // The set drops repeats but keeps the first place, so the chosen zone and this device's zone
  // lead the list. Adding them by hand also covers a name that supportedValuesOf doesn't return.
  // The memo spares rebuilding this long list on each render.
  const zones = useMemo(() => {
    const names = new Set([zone || here, here, ...Intl.supportedValuesOf("timeZone")]);
    return [...names].map((name) => ({ value: name, label: name }));
  }, [zone, here]);
  const waits = ready ? (known ? undefined : "正在读取…") : "连上后才能看";
  // An error or a problem ends the waiting text even if nothing was read. The choices then appear,
  // the model's with the single option "没读到", next to the row that explains the failure.
  const untold = waits && !error && !problem;
  // With no zone stored, the choice displays this device's zone, and the row below still offers it
  // to the owner, because "" differs from here. Pressing it writes the zone down.
  return (
    <Group
      title="Bot"
      id="bot"
      owners
      note={member ? "你是成员，这两项要主人来改。" : "改了对所有 Bot 生效，下一句话就用新的。"}
    >
      <Row title="大脑" note="Bot 用哪个模型想事情">
        {untold ? (
          <span className={styles.value}>{waits}</span>
        ) : (
          <Choice
            label="大脑"
            value={choices.length > 0 ? model : ""}
            options={choices.length > 0 ? choices : [{ value: "", label: "没读到" }]}
            onChange={mind.choose}
          />
        )}
      </Row>
      <Row title="时区" note="新设的定时任务按这个时区算">
        {untold ? (
          <span className={styles.value}>{waits}</span>
        ) : (
          <Choice label="时区" value={zone || here} options={zones} onChange={clock.choose} />
        )}
      </Row>
      {known && !member && zone !== here && (
        <Row title={`这台设备在 ${here}`}>
          <Button size={36} onClick={() => clock.choose(here)}>
            用这个时区
          </Button>
        </Row>
      )}
      {problem && <Row title="没改成" note={problem} tone="danger" />}
      {error && (
        <Row title="没读到" note={error} tone="danger">
          <Button size={36} onClick={() => void reload()}>
            重试
          </Button>
        </Row>
      )}
    </Group>
  );
}
