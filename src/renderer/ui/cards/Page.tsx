import { useCallback, useEffect, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Copy } from "../kit/Copy.tsx";
import { usePage } from "../kit/page.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import type { CardProps } from "./card-place.ts";
import { ageText, openPage, type Page, share, usePages } from "./pages.ts";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";

/** A web page that the Bot has made. */
export function PageCard({ card }: CardProps<"page">) {
  const { pages, problem, put, fresh } = usePages();
  const [since] = useState(Date.now);
  /** What the card's own look at the list came to: empty when it went well. */
  const [checked, setChecked] = useState<string>();
  const [wrong, setWrong] = useState("");
  const page = pages?.find(({ id }) => id === card.page);
  const listed = page !== undefined;
  const known = pages !== undefined || problem !== "";

  const check = useCallback(() => {
    setChecked(undefined);
    fresh(since).then(
      () => setChecked(""),
      (error) => setChecked(messageOf(error) || "没读到"),
    );
  }, [fresh, since]);

  const settled = useRef(false);
  settled.current = checked !== undefined;
  const newest = useRef(check);
  newest.current = check;
  useEffect(() => {
    if (!listed && known && !settled.current) newest.current();
  }, [listed, known]);

  const state = page
    ? joined("网页", ageText(page.updatedAt), page.shared && "已分享")
    : checked === undefined
      ? "网页"
      : checked
        ? `没读到这个网页：${checked}`
        : "这个网页已经删了";

  const openIt = (page: Page) => {
    setWrong("");
    openPage(page, fresh).catch((error) => setWrong(messageOf(error)));
  };

  const title = page?.title || card.title;
  return (
    <Frame label={title}>
      <Head mark="globe" title={title} note={state} />
      {card.note && <Note>{card.note}</Note>}
      {page ? (
        <>
          <Actions>
            <Button tone="main" onClick={() => openIt(page)}>
              打开
            </Button>
            <ShareButton page={page} onChange={put} />
          </Actions>
          {wrong && <Note tone="error">{wrong}</Note>}
        </>
      ) : checked === undefined ? (
        <Actions>
          <SkeletonBar width={64} height={32} />
          <SkeletonBar width={64} height={32} />
        </Actions>
      ) : (
        checked && (
          <Actions>
            <Button onClick={check}>重试</Button>
          </Actions>
        )
      )}
    </Frame>
  );
}

export interface ShareButtonProps {
  page: Page;
  onChange(page: Page): void;
}

/** Shares a page with everybody who has its address, and takes that back. */
export function ShareButton({ page, onChange }: ShareButtonProps) {
  const { host } = usePage();
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState("");
  const [asking, setAsking] = useState(false);

  async function change(on: boolean) {
    if (busy) return;
    setBusy(true);
    setProblem("");
    try {
      const changed = await share(host, page.id, on);
      onChange(changed);
      if (on && changed.shareUrl) await host.copy(changed.shareUrl).catch(() => {});
    } catch (error) {
      setProblem(messageOf(error));
    }
    setBusy(false);
  }

  return (
    <>
      {page.shared ? (
        <>
          <Copy text={page.shareUrl ?? ""}>拷贝链接</Copy>
          <Button disabled={busy} onClick={() => setAsking(true)}>
            收回分享
          </Button>
        </>
      ) : (
        <Button disabled={busy} title="生成一个任何人都能打开的链接，并拷贝下来" onClick={() => change(true)}>
          {busy ? "正在分享…" : "分享"}
        </Button>
      )}
      {problem && <Note tone="error">{problem}</Note>}
      {asking && (
        <Confirm
          action="收回分享"
          danger
          onCancel={() => setAsking(false)}
          onConfirm={() => {
            setAsking(false);
            change(false);
          }}
        >
          收回之后，之前发出去的分享链接就打不开了。
        </Confirm>
      )}
    </>
  );
}
