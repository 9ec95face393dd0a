import { useState } from "react";
import { useRemote } from "../../app/surroundings/remote.ts";
import { type Acting, useActing } from "../kit/acting.ts";
import { Button, type ButtonProps } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Copy } from "../kit/Copy.tsx";
import { useMember, usePage } from "../kit/page.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import type { CardProps } from "./card-place.ts";
import { ageText, openPage, type Page, share, shareHint, usePages } from "./pages.ts";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";

/** A web page that the Bot has made. */
export function PageCard({ card }: CardProps<"page">) {
  const { pages, problem, put, fresh } = usePages();
  const [since] = useState(Date.now);
  const page = pages?.find(({ id }) => id === card.page);
  const known = pages !== undefined || problem !== "";
  /** The known list may be older than the page. */
  const look = useRemote(!page && known ? `pages since ${since}` : undefined, () => fresh(since), {
    persist: false,
  });
  const looking = !known || look.loading;
  const opening = useActing();
  const sharing = useActing();

  const state = page
    ? joined("网页", ageText(page.updatedAt), page.shared && "已分享")
    : looking
      ? "网页"
      : look.error
        ? `没读到这个网页：${look.error}`
        : "这个网页已经删了";

  const guest = useMember();
  const title = page?.title || card.title;
  return (
    <Frame label={title}>
      <Head mark="globe" title={title} note={state} />
      {card.note && <Note>{card.note}</Note>}
      {page ? (
        <>
          {!page.shared && !guest && <Note tone="quiet">分享之后，任何拿到链接的人都能打开</Note>}
          <Actions>
            <Button tone="main" onClick={() => opening.act("open", () => openPage(page, fresh))}>
              打开
            </Button>
            <ShareButton page={page} acting={sharing} onChange={put} />
          </Actions>
          {opening.problem && <Note tone="error">{opening.problem}</Note>}
          {sharing.problem && <Note tone="error">{sharing.problem}</Note>}
        </>
      ) : looking ? (
        <Actions>
          <SkeletonBar width={64} height={32} />
          <SkeletonBar width={64} height={32} />
        </Actions>
      ) : (
        look.error && (
          <Actions>
            <Button onClick={() => look.reload()}>重试</Button>
          </Actions>
        )
      )}
    </Frame>
  );
}

interface ShareButtonProps extends Pick<ButtonProps, "size"> {
  page: Page;
  /** What fails is told where there is room for it. */
  acting: Acting;
  onChange(page: Page): void;
}

/** Shares a page with everybody who has its address, and takes that back. A guest gets the address of a shared one. */
export function ShareButton({ page, acting: { busy, act }, onChange, size }: ShareButtonProps) {
  const { host } = usePage();
  const guest = useMember();
  const [asking, setAsking] = useState(false);
  // It comes once the page is known, maybe under a press that was meant for something else.
  const settled = useSettled(page.shared);

  const change = async (on: boolean): Promise<Page | undefined> => {
    let changed: Page | undefined;
    const work = async () => {
      changed = await share(host, page.id, on);
      onChange(changed);
    };
    await act(`share ${on}`, work);
    return changed;
  };
  /** Where that failed, nothing is copied. */
  const shared = async () => (await change(true))?.shareUrl || Promise.reject(new Error("not shared"));

  if (guest && !page.shared) return null;
  return (
    <>
      <Copy
        size={size}
        aria-description={page.title}
        disabled={busy !== ""}
        early={!settled}
        title={page.shared ? undefined : shareHint}
        text={page.shared ? (page.shareUrl ?? "") : shared}
      >
        {page.shared ? "拷贝链接" : busy === "share true" ? "正在分享…" : "分享"}
      </Copy>
      {page.shared && !guest && (
        <Button
          size={size}
          aria-description={page.title}
          disabled={busy !== ""}
          onClick={() => setAsking(true)}
        >
          收回分享
        </Button>
      )}
      {asking && (
        <Confirm
          action="收回分享"
          danger
          onCancel={() => setAsking(false)}
          onConfirm={() => {
            setAsking(false);
            void change(false);
          }}
        >
          收回之后，之前发出去的分享链接就打不开了。
        </Confirm>
      )}
    </>
  );
}
