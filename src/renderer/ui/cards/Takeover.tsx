import { passedText } from "../../app/model/answers.ts";
import { Button } from "../kit/Button.tsx";
import { usePage, usePhone, useSource } from "../kit/page.ts";
import type { CardProps } from "./card-place.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";

const steps = {
  sign_in: { mark: "lock", title: "需要你登录一下" },
  verify: { mark: "hand", title: "需要你过一下验证" },
  blocked: { mark: "shield", title: "这个网站不让 Bot 进" },
} as const;

/** A page of the Bot's browser at which it can't go on alone. */
export function TakeoverCard({ card, place }: CardProps<"takeover">) {
  const here = useSource(usePage().link, (link) => link.place === "local");
  // Its screen is to be seen on a computer alone.
  const phone = usePhone();
  const { mark, title } = steps[card.step];
  const passed = passedText(card);
  const { live, answer, send, watch } = place;
  const settled = useSettled(live, passed);
  return (
    <Frame label={title}>
      <Head mark={mark} title={title} note={card.site} />
      {card.reason && <Note>{card.reason}</Note>}
      {passed === undefined ? (
        <Note tone="quiet">Bot 会换个办法，不会再硬闯这个网站。</Note>
      ) : (
        <>
          <Note tone="quiet">
            {phone
              ? "手机上操作不了那个页面：到你的 Mac 上打开这个聊天，在这张卡片上接管。"
              : here
                ? "它的浏览器开在这台 Mac 上，点「接管」就能直接操作那个页面。"
                : "在它的电脑里点「接管」就能直接操作那个页面。"}
          </Note>
          <Actions>
            {!phone && (
              <Button tone="main" onClick={watch}>
                {here ? "打开它的浏览器" : "打开它的电脑"}
              </Button>
            )}
            <Button disabled={!live || answer !== undefined} early={!settled} onClick={() => send(passed)}>
              {answer === undefined ? "弄好了" : "已经告诉它了"}
            </Button>
          </Actions>
        </>
      )}
    </Frame>
  );
}
