import { expect, test, vi } from "vitest";
import { simulate } from "../../app/store/testing.ts";
import { onboarded, watchFirstRun } from "./first-run.ts";

const history = (role: string, content: string) => () => ({
  messages: [{ role, content, __vezuzido: { id: "1" } }],
});

test.each([
  { role: "assistant", busy: false, opened: 1, done: false },
  { role: "assistant", busy: true, opened: 0, done: false },
  { role: "user", busy: false, opened: 0, done: true },
  { role: "user", content: "[halvex-kickoff]\nSpeak first.", busy: false, opened: 0, done: true },
  { role: "assistant", access: "limited", busy: false, opened: 0, done: false },
])(
  "the guide comes where nobody has been yet: %o",
  async ({ role, content = "你好", access, busy, opened, done }) => {
    const { open, pass } = simulate();
    const { store, storage, setLink } = await open({
      link: { phase: "connecting" },
      answers: { "chat.history": history(role, content) },
    });
    const guide = vi.fn();
    const close = vi.fn();
    watchFirstRun(store, () => busy, guide, close);
    await pass(1000);
    expect(guide).not.toHaveBeenCalled();
    await setLink({ phase: "ready", access });
    await pass(5000);
    expect(guide).toHaveBeenCalledTimes(opened);
    expect(onboarded(storage)).toBe(done);
    expect(close).not.toHaveBeenCalled();
  },
);

test("the guide goes once the person talks with the Bot on another device", async () => {
  const { open, pass } = simulate();
  const [here, there] = [await open(), await open()];
  await pass(3000);
  await here.store.fresh("main", false);
  await pass(3000);
  const [guide, close] = [vi.fn(), vi.fn()];
  watchFirstRun(here.store, () => false, guide, close);
  await pass(3000);
  expect([guide.mock.calls.length, close.mock.calls.length]).toEqual([1, 0]);
  await there.store.send("main", "你好");
  await pass(5000);
  expect([close.mock.calls.length, onboarded(here.storage)]).toEqual([1, true]);
});
