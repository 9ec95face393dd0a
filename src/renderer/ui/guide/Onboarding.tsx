/*
 * Leads a newcomer through a row of pages and ends on a waiting screen that settles the Bot's
 * place. The position is an index into the steps kept from `allSteps`; two of the pages write the
 * picked work and the linked apps into state here, and `wake` reads both for the kickoff. Skipping
 * from a page and coming to the end of the waiting screen go through the same `finish`, which acts
 * once.
 */
import { useCallback, useRef, useState } from "react";
import { useStore } from "../../app/store/store.ts";
import { markOnboarded, primaryOf } from "../entry/first-run.ts";
import { Button } from "../kit/Button.tsx";
import { Connectors } from "./Connectors.tsx";
import { GuidePage, GuideRoom } from "./GuidePage.tsx";
import { Computer, Crew, Meet } from "./Pictures.tsx";
import { allSteps, type Step, type WorkArea } from "./steps.ts";
import { Wake } from "./Wake.tsx";
import { WorkAreas } from "./WorkAreas.tsx";

interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  /**
   * Called at most once per mount, after the mark of having been onboarded is written.
   */
  onDone(): void;
}

/**
 * "wake" is excluded because `Wake` brings headings of its own; a new step won't compile until it
 * has a heading here.
 */
const headings: Record<Exclude<Step, "wake">, string> = {
  meet: "认识一下 Halvex Bot",
  computer: "它有自己的电脑，工作方式和你一样",
  jobs: "给每个 Bot 一份工作",
  role: "你主要会处理哪类工作？",
  connect: "连接你的应用",
  notify: "允许推送通知？",
};

/**
 * "meet" has no text, and that of "computer" depends on where the Bot runs, so it is chosen in the
 * component.
 */
const texts: Partial<Record<Step, string>> = {
  jobs: "一个 Bot 管一件事，到点自己去做，做完把结果放在对话里。",
  role: "它会按这个推荐先连哪些应用、先替你做什么。之后随时能改。",
  connect: "它用你授权的应用干活，令牌存在云端、不经过聊天。之后随时能在「连接应用」里加。",
  notify: "Bot 做完事、需要你批准的时候提醒你。App 在前台时不打扰。",
};

/** Introduces the Bot to somebody new, and wakes it. */
export function Onboarding({ fresh, onDone }: OnboardingProps) {
  const [local, store] = useStore(({ link }) => link.place === "local");
  // Worked out once per mount, so that the list can't shift under the index `at`. Without
  // `Notification` there are six steps instead of seven, with "wake" still last.
  const [steps] = useState(() =>
    allSteps.filter((step) => step !== "notify" || "Notification" in globalThis),
  );
  const [at, setAt] = useState(0);
  const [work, setWork] = useState<WorkArea>();
  const [linked, setLinked] = useState<readonly string[]>([]);
  // A ref, not state: a second call in the same tick already sees it, and so does a `wake` that
  // has been waiting since an earlier render.
  const done = useRef(false);
  const step = steps[at]!;

  const finish = useCallback(() => {
    if (done.current) return;
    done.current = true;
    markOnboarded(store.storage);
    onDone();
  }, [store, onDone]);
  // Stops at the last index: with seven steps, a second quick press on the page at 5 stays at 6.
  const next = () => setAt((now) => Math.min(steps.length - 1, now + 1));

  // The snapshot is taken only after the place is settled, so the primary is looked up in the
  // state of that moment. A rejection passes through to `Wake`, whose retry runs all of this again
  // from the start.
  const wake = async (onStep: (text: string) => void) => {
    await store.settlePlace(onStep);
    const primary = primaryOf(store.snapshot());
    // Whoever has gone ahead is led nowhere any more.
    if (!fresh || primary === undefined || done.current) return;
    // Without a picked area the key `role` is absent rather than undefined.
    await store.kickoff(primary, { ...(work && { role: work.label }), connected: [...linked] });
    store.select(primary);
  };
  // The page moves on without waiting for the person's answer, and a rejected request is
  // swallowed.
  const notify = () => {
    store.setPrefs({ notify: true });
    Notification.requestPermission().catch(() => {});
    next();
  };

  const stage = {
    meet: <Meet />,
    computer: <Computer />,
    jobs: <Crew settled={false} />,
    role: <Crew settled />,
    connect: <Crew settled />,
    notify: null,
    wake: null,
  }[step];
  const computerText = local
    ? "开网页、查资料、用你连上的应用。它就住在这台 Mac 上，Mac 开着它就在做。"
    : "开网页、查资料、用你连上的应用。云电脑一直开着，你合上电脑它也在做。";

  // Returning here narrows `step`, without which `headings[step]` below wouldn't compile. It's
  // also why `count` is one less than the number of steps.
  if (step === "wake")
    return (
      <GuideRoom>
        <Wake waking="正在叫醒 Bot…" failed="没能叫醒 Bot" run={wake} onDone={finish} />
      </GuideRoom>
    );
  // Both labels sit on the same `next`; they only tell whether something has been given on the
  // page.
  const onwards = { role: work ? "继续" : "跳过", connect: linked.length > 0 ? "继续" : "暂时跳过" };
  return (
    <GuideRoom>
      <GuidePage
        at={at}
        count={steps.length - 1}
        title={headings[step]}
        text={step === "computer" ? computerText : texts[step]}
        stage={stage}
        onSkip={finish}
        onBack={() => setAt(at - 1)}
        onwards={
          step === "notify" ? (
            <>
              <Button onClick={next}>稍后</Button>
              <Button tone="main" onClick={notify}>
                开启通知
              </Button>
            </>
          ) : (
            <Button tone="main" value={step} onClick={next}>
              {step === "role" || step === "connect" ? onwards[step] : "下一步"}
            </Button>
          )
        }
      >
        {step === "role" && <WorkAreas picked={work} onPick={setWork} />}
        {step === "connect" && <Connectors wanted={work?.apps} onLinked={setLinked} />}
      </GuidePage>
    </GuideRoom>
  );
}
