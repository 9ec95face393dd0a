/** A skill's file in the parts that a person changes. */
interface SkillParts {
  /** The lines of the front matter, as written. */
  meta: string[];
  description: string;
  body: string;
}

export const NAME = /^[a-z\d][a-z\d-]{0,62}$/;

export const template = "## 什么时候用\n\n- \n\n## 怎么做\n\n1. \n";

const front = /^---\n(.+?)\n---[ \t]*(?:\n|$)/s;

export function splitSkill(file: string): SkillParts {
  const content = file.replaceAll("\r\n", "\n");
  const found = front.exec(content);
  if (!found) return { meta: [], description: "", body: content.trim() };
  const meta = found[1]!.split("\n");
  return { meta, description: descriptionIn(meta), body: content.slice(found[0].length).trim() };
}

/** The lines that belong to a key, blank ones among them included. */
function below(meta: readonly string[], key: number): string[] {
  const rest = meta.slice(key + 1);
  const end = rest.findIndex((line) => /^\S/.test(line));
  return end < 0 ? rest : rest.slice(0, end);
}

function descriptionIn(meta: readonly string[]): string {
  const at = meta.findIndex((line) => line.startsWith("description:"));
  if (at < 0) return "";
  const value = meta[at]!.slice("description:".length).trim();
  const more = below(meta, at).map((line) => line.trim());
  const words = more.filter(Boolean).join(" ");
  if (/^[>|][-+]?$/.test(value)) return value.startsWith(">") ? words : more.join("\n").trim();
  const whole = `${value} ${words}`.trim();
  if (/^".*"$/s.test(whole))
    try {
      return String(JSON.parse(whole));
    } catch {
      return whole;
    }
  const [, quoted] = /^'(.*)'$/s.exec(whole) ?? [];
  return quoted === undefined ? whole : quoted.replaceAll("''", "'");
}

/** The whole file again; what else stood in its front matter stays. */
export function joinSkill(name: string, meta: readonly string[], description: string, body: string): string {
  let dropping = false;
  const others = meta.filter((line) => {
    if (!line.trim()) return false;
    if (/^\S/.test(line)) dropping = /^(name|description):/.test(line);
    return !dropping;
  });
  const flat = description.replace(/\s*[\r\n]+\s*/g, " ").trim();
  const quoted = /[:#"'\\]|^[\s\-?&*!|>%@`{[]/.test(flat) ? JSON.stringify(flat) : flat;
  return ["---", `name: ${name}`, `description: ${quoted}`, ...others, "---", "", body.trim(), ""].join("\n");
}
