import { useState } from "react";
import { flag, many, shape, string } from "../../../shared/read.ts";
import type { ToolMode } from "../../../shared/records.ts";
import { accountBehind, type ConnectorAccount, matches, whoOf } from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useChosen } from "../kit/chosen.ts";
import { Field } from "../kit/Field.tsx";
import { Choice, Group, Row } from "../kit/Settings.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import styles from "./Detail.module.css";
import { Back } from "./Head.tsx";
import { modeOptions } from "./ToolRights.tsx";

const readTool = shape({
  name: string,
  title: string,
  description: string,
  /** It has a tier of its own. */
  own: flag,
  tier: string,
});

const readTools = shape({
  server: string,
  name: string,
  tools: (value) => many(readTool)(value).map((tool) => ({ ...tool, title: tool.title || tool.name })),
});

type Server = ReturnType<typeof readTools>;
type Tool = Server["tools"][number];

interface ToolListProps {
  servers: readonly string[];
  /** The person's accounts of the app. */
  accounts: readonly ConnectorAccount[];
  name: string;
  onBack(): void;
}

/** Each tool of an app, with what the Bots may do with it. */
export function ToolList({ servers, accounts, name, onBack }: ToolListProps) {
  const { host } = useOps();
  const [words, setWords] = useState("");
  const { data, error, update } = useRemote(`tools:${servers.join()}`, () =>
    Promise.all(servers.map(async (server) => readTools(await host.call("halvex.tools.list", { server })))),
  );
  const problem = !data && error;
  const choose = async (server: string, tool: string, tier: ToolMode | null) => {
    const next = readTools(await host.call("halvex.tools.set", { server, tool, tier }));
    update((all = []) => all.map((one) => (one.server === server ? next : one)));
  };
  const titleOf = ({ server, name }: Server) => {
    const account = accounts.length > 1 ? accountBehind(server, accounts) : undefined;
    return account ? `${whoOf(account)} · ${name}` : data && data.length > 1 ? name : undefined;
  };

  return (
    <div className={styles.detail}>
      <Back onBack={onBack} />
      <div className={styles.head}>
        <h2>{name} 的工具</h2>
      </div>
      <Field
        value={words}
        placeholder="找工具"
        aria-label="找工具"
        onChange={({ target }) => setWords(target.value)}
      />
      {problem && (
        <p className={styles.note} data-tone="error" role="alert">
          {problem}
        </p>
      )}
      {!data && !problem && <SkeletonRows count={5} icon={false} label="正在读它有哪些工具" />}
      {data?.map((one) => {
        const shown = one.tools.filter((tool) => matches(words, tool.name, tool.title));
        if (shown.length === 0) return null;
        return (
          <Group key={one.server} title={titleOf(one)}>
            {shown.map((tool) => (
              <ToolRow
                key={tool.name}
                server={one.server}
                tool={tool}
                onChoose={(tier) => choose(one.server, tool.name, tier)}
              />
            ))}
          </Group>
        );
      })}
    </div>
  );
}

interface ToolRowProps {
  server: string;
  tool: Tool;
  /** Null goes back to what holds for the server. */
  onChoose(tier: ToolMode | null): Promise<void>;
}

function ToolRow({ server, tool: { name, title, description, own, tier }, onChoose }: ToolRowProps) {
  const { shown, problem, choose } = useChosen(`${server} ${name}`, own ? tier : "default", (next) =>
    onChoose(next === "default" ? null : (next as ToolMode)),
  );
  return (
    <Row
      title={<span title={description}>{title}</span>}
      // The server may call it anything.
      note={problem || (title !== name && name)}
      tone={problem ? "warning" : undefined}
    >
      <Choice
        label={title}
        value={shown}
        options={[{ value: "default", label: "默认" }, ...modeOptions]}
        onChange={choose}
      />
    </Row>
  );
}
