import { useState } from "react";
import { primaryOf } from "../../../src/renderer/ui/entry/first-run.ts";
import { Connectors } from "../../../src/renderer/ui/guide/Connectors.tsx";
import { GuidePage, GuideRoom } from "../../../src/renderer/ui/guide/GuidePage.tsx";
import { Computer, Crew, Meet } from "../../../src/renderer/ui/guide/Pictures.tsx";
import { Wake } from "../../../src/renderer/ui/guide/Wake.tsx";
import { WorkAreas, type WorkAreasProps } from "../../../src/renderer/ui/guide/WorkAreas.tsx";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { useOps } from "../../store/store.ts";

interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  onDone(): void;
}

const allSteps = [
  { id: "meet", title: "认识一下 Halvex Bot", picture: <Meet /> },
  {
    id: "computer",
    title: "它有自己的电脑，工作方式和你一样",
    text: "开网页、查资料、用你连上的应用。云电脑一直开着，你合上电脑它也在做。",
    picture: <Computer />,
  },
  {
    id: "jobs",
    title: "给每个 Bot 一份工作",
    text: "一个 Bot 管一件事，到点自己去做，做完把结果放在对话里。",
    picture: <Crew settled={false} />,
  },
  {
    id: "role",
    title: "你主要会处理哪类工作？",
    text: "它会按这个推荐先连哪些应用、先替你做什么。之后随时能改。",
    picture: <Crew settled />,
  },
  {
    id: "connect",
    title: "连接你的应用",
    text: "它用你授权的应用干活，令牌只存在你的云电脑上。之后随时能在「连接应用」里加。",
    picture: <Crew settled />,
  },
  {
    id: "notify",
    title: "允许推送通知？",
    text: "Bot 做完事、需要你批准的时候提醒你。App 在前台时不打扰。",
  },
] as const;

/** Introduces the Bot to somebody new, and wakes it. */
export function Onboarding({ fresh, onDone }: OnboardingProps) {
  const store = useOps();
  const phone = usePhone();
  const [steps] = useState(() =>
    allSteps.filter(({ id }) => id !== "notify" || (!phone && "Notification" in globalThis)),
  );
  const [at, setAt] = useState(0);
  const [work, setWork] = useState<WorkAreasProps["picked"]>();
  const [linked, setLinked] = useState<readonly string[]>([]);
  const step = steps[at];

  if (!step) {
    const wake = async () => {
      const primary = primaryOf(store.snapshot());
      if (!fresh || primary === undefined) return;
      await store.kickoff(primary, { role: work?.label, connected: linked });
      store.select(primary);
    };
    return (
      <GuideRoom>
        <Wake waking="正在唤醒你的电脑…" failed="没能叫醒你的电脑" run={wake} onDone={onDone} />
      </GuideRoom>
    );
  }
  const next = () => setAt(at + 1);
  const onwards = { role: work ? "继续" : "跳过", connect: linked.length > 0 ? "继续" : "暂时跳过" };
  return (
    <GuideRoom>
      <GuidePage
        at={at}
        count={steps.length}
        title={step.title}
        text={"text" in step ? step.text : undefined}
        stage={"picture" in step && step.picture}
        onSkip={onDone}
        onBack={() => setAt(at - 1)}
        onwards={
          step.id === "notify" ? (
            <>
              <Button onClick={next}>稍后</Button>
              <Button
                tone="main"
                onClick={() => {
                  store.setPrefs({ notify: true });
                  next();
                }}
              >
                开启通知
              </Button>
            </>
          ) : (
            <Button tone="main" value={step.id} onClick={next}>
              {step.id === "role" || step.id === "connect" ? onwards[step.id] : "下一步"}
            </Button>
          )
        }
      >
        {step.id === "role" && <WorkAreas picked={work} onPick={setWork} />}
        {step.id === "connect" && <Connectors wanted={work?.apps} onLinked={setLinked} />}
      </GuidePage>
    </GuideRoom>
  );
}
