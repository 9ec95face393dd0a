// Runs the shell as a Mac does, on the played Electron beside this file: fork it with the shell's script and, if the
// application is to be opened by one, a link.
import { register } from "node:module";
import { pathToFileURL } from "node:url";

const toolkit = new URL("electron.mjs", import.meta.url).href;
const hooks = `export const resolve = (name, context, next) =>
  name === "electron" ? { url: ${JSON.stringify(toolkit)}, shortCircuit: true } : next(name, context);`;
register(`data:text/javascript,${encodeURIComponent(hooks)}`);
Object.defineProperty(process, "platform", { value: "darwin" });

const { onTold, page, person } = await import(toolkit);
onTold((one) => process.send({ told: one }));
process.on("message", async ({ id, who, does, args }) => {
  const value = await { page, person }[who][does](...args);
  process.send({ id, value });
});

process.once("disconnect", () => process.exit());

const [, , script, link] = process.argv;
process.argv.splice(1, 3, script);
await import(pathToFileURL(script).href).catch((error) => process.emit("uncaughtException", error));
person.open(link); // once the script has run to its end
