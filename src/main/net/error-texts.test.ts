import { expect, test } from "vitest";
import { plain, unbranded } from "./error-texts.ts";

test.each([
  ["getaddrinfo EAI_AGAIN gate.example", "连不上云端，检查一下网络"],
  ["Unexpected server response: 502", "云端返回 502"],
  ["VezuZido says no to vezuzido", "Halvex Bot says no to vezuzido"],
])("a join that failed with %s says %s", (message, told) => {
  expect(plain(new Error(message))).toBe(told);
});

test("an error keeps what it is when it is worded for people", () => {
  const error = Object.assign(new Error("VezuZido: VENDORA_API_KEY"), { details: { code: "x" } });
  expect(unbranded(error)).toBe(error);
  expect(error.message).toBe("Halvex Bot: MODEL_API_KEY");
  expect(unbranded("VezuZido")).toBe("VezuZido");
});
