/*
 * Checks that `invokeReader` heeds the parameters' session only until the gateway names one.
 */
import { expect, test } from "vitest";
import { invokeReader } from "./answer.ts";

test("a Bot can't call in the name of another one that the gateway vouches for", () => {
  const read = invokeReader();
  const sessionOf = (sessionKey?: string) =>
    read({ id: "1", command: "ls", paramsJSON: '{"sessionKey":"agent:a:main"}', sessionKey }).request
      .sessionKey;
  // Order matters: the third call repeats the first, yet gets nothing.
  expect([sessionOf(), sessionOf("agent:b:main"), sessionOf()]).toEqual(["agent:a:main", "agent:b:main", ""]);
});
