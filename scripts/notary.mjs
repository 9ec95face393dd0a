import { spawnSync } from "node:child_process";
import { rmSync } from "node:fs";
import { give } from "./run.mjs";

function ask(program, ...args) {
  const { status, stdout, stderr, error } = spawnSync(program, args, { encoding: "utf8" });
  return { done: status === 0, said: error?.message ?? (stdout || stderr).trim() };
}

const refuse = (reason) => give(`Apple did not pass the application: ${reason}`);

function must(program, ...args) {
  const { done, said } = ask(program, ...args);
  if (!done) refuse(said);
}

/** Has Apple pass a signed application, and keeps its word for it within, so that it also opens without a connection. */
export function notarize(app, profile) {
  const keys = ["--keychain-profile", profile];
  const archive = `${app}.zip`;
  must("ditto", "-c", "-k", "--sequesterRsrc", "--keepParent", app, archive);
  const submit = ["submit", archive, ...keys, "--wait", "--output-format", "json"];
  const { said } = ask("xcrun", "notarytool", ...submit);
  rmSync(archive);
  if (!/"status"\s*:\s*"Accepted"/.test(said)) {
    const [, id] = /"id"\s*:\s*"([^"]+)"/.exec(said) ?? [];
    refuse(id ? `${said}\n${ask("xcrun", "notarytool", "log", id, ...keys).said}` : said);
  }
  must("xcrun", "stapler", "staple", app);
}
