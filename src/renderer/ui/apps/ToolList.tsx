import { useState } from "react";
import { flag, many, shape, string } from "../../../shared/read.ts";
import type { ToolMode } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { matches } from "../../app/connectors.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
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

interface ToolListProps {
  servers: readonly string[];
  name: string;
  onBack(): void;
}

/** Each tool of an app, with what the Bots may do with it. */
export function ToolList({ servers, name, onBack }: ToolListProps) {
  const { host } = useOps();
  const [words, setWords] = useState("");
  const [failed, setFailed] = useState("");
  const { data, error, update } = useRemote(`tools:${servers.join()}`, () =>
    Promise.all(servers.map(async (server) => readTools(await host.call("halvex.tools.list", { server })))),
  );
  const problem = failed || (!data && error);

  const choose = async (server: string, tool: string, tier: ToolMode | null) => {
    try {
      const next = readTools(await host.call("halvex.tools.set", { server, tool, tier }));
      update((all = []) => all.map((one) => (one.server === server ? next : one)));
      setFailed("");
    } catch (reason) {
      setFailed(messageOf(reason));
    }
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
      {data?.map(({ server, name: title, tools }) => {
        const shown = tools.filter((tool) => matches(words, tool.name, tool.title));
        if (shown.length === 0) return null;
        return (
          <Group key={server} title={data.length > 1 ? title : undefined}>
            {shown.map((tool) => (
              <Row
                key={tool.name}
                title={<span title={tool.description}>{tool.title}</span>}
                // The server may call it anything.
                note={tool.title !== tool.name && tool.name}
              >
                <Choice
                  label={tool.title}
                  value={tool.own ? tool.tier : "default"}
                  options={[{ value: "default", label: "默认" }, ...modeOptions]}
                  onChange={(tier) =>
                    void choose(server, tool.name, tier === "default" ? null : (tier as ToolMode))
                  }
                />
              </Row>
            ))}
          </Group>
        );
      })}
    </div>
  );
}
