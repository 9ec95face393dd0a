import { expect, test, vi } from "vitest";
import { simulate } from "../../app/store/testing.ts";
import { onboarded, watchFirstRun } from "./first-run.ts";

const history = (role: string) => () => ({ messages: [{ role, content: "你好", __vezuzido: { id: "1" } }] });

test.each([
  { role: "assistant", busy: false, opened: 1, done: false },
  { role: "assistant", busy: true, opened: 0, done: false },
  { role: "user", busy: false, opened: 0, done: true },
])("the guide comes where nobody has talked yet: %o", async ({ role, busy, opened, done }) => {
  const { open, pass } = simulate();
  const { store, storage, setLink } = await open({
    link: { phase: "connecting" },
    answers: { "chat.history": history(role) },
  });
  const guide = vi.fn();
  watchFirstRun(store, () => busy, guide);
  await pass(1000);
  expect(guide).not.toHaveBeenCalled();
  await setLink({ phase: "ready" });
  await pass(5000);
  expect(guide).toHaveBeenCalledTimes(opened);
  expect(onboarded(storage)).toBe(done);
});
