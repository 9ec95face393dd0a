/*
 * Shows the common card frame, eight series colours and shortened numbers side by side, for
 * checking by eye. Nothing here reacts to a press.
 */
import { dayText } from "../../../../shared/times.ts";
import { Button } from "../../kit/Button.tsx";
import { moneyText, tidy } from "../parts/card-texts.ts";
import { Actions, Frame, Head, Note } from "../parts/Frame.tsx";
import { hue } from "../parts/hue.ts";
import styles from "./page.module.css";

/**
 * From hundredths to hundreds of millions, with 99,999 just under a round number and one negative
 * value. Each is printed plain, as an amount and as a percentage, since the unit may change how it
 * is shortened.
 */
const numbers = [7, 1234, 5.678, 0.012345, 12_345, 99_999, 1_234_567, 123_456_789, -45_678];

/** The frame that cards are drawn in, the colours of series, and numbers in few characters. */
export const ResultParts = () => (
  <>
    <Frame label="一张卡片">
      <Head mark="receipt" title="标题说这是什么" note="下面一行说别的">
        <Button size={28}>看看</Button>
      </Head>
      <Note>Bot 想说的话，一两句。</Note>
      <Note tone="quiet">要知道的事。</Note>
      <Note tone="error">没做成：云端没有回应</Note>
      <Actions>
        <Button tone="main">允许</Button>
        <Button>先不</Button>
      </Actions>
    </Frame>
    <div className={styles.hues}>
      {Array.from({ length: 8 }, (_, index) => (
        <span key={index} style={{ background: hue(index) }} />
      ))}
    </div>
    <p>{numbers.map((value) => `${tidy(value)}，${tidy(value, "¥")}，${tidy(value, "%")}`).join("；")}</p>
    <p>
      {moneyText(3000, "JPY")}，{moneyText(1234.5, "CNY")}，{moneyText(12, "积分")}，到
      {dayText(Date.UTC(2026, 6, 3, 4))}
    </p>
  </>
);
