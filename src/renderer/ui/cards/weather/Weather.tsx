/*
 * Draws a forecast: a large view of now or of one day on top, a row per day beneath. The selected
 * index and the unfolding are state of the card, while the unit is read with `useUnit` and changed
 * with `setUnit`. Pressing a row changes the index, from which `Sight` picks its day and has
 * `hoursFor` build the hours.
 */
import { useState } from "react";
import type { Weather } from "../../../app/model/listings.ts";
import { Icon } from "../../kit/Icon.tsx";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Frame } from "../parts/Frame.tsx";
import { clockOf, dayName, degrees, hoursFor, sky, tempColor } from "./forecast.ts";
import { type PictureName, weatherIcon } from "./pictures.ts";
import { setUnit, type Unit, useUnit } from "./unit.ts";
import styles from "./Weather.module.css";

/**
 * Rows before and after unfolding. Days past the tenth are not drawn even then.
 */
const few = 5;
const most = 10;

/** The weather at a place: now, by the hour and by the day. */
export function WeatherCard({ card: { weather } }: CardProps<"weather">) {
  const { place = "天气", days, focus = 0, source, at, tz } = weather;
  const unit = useUnit();
  // Undefined stands for now. A `focus` of 0 or past the last day also means now, and as an
  // initial state it is read at mounting only.
  const [selected, setSelected] = useState(focus > 0 && focus < days.length ? focus : undefined);
  const [expanded, setExpanded] = useState(false);
  const shown = days.slice(0, expanded ? most : few);
  // The scale for the bars comes from the rows in sight, so unfolding can shift the bars of the
  // first five.
  const min = Math.min(...shown.map((day) => day.min ?? 0));
  const max = Math.max(...shown.map((day) => day.max ?? 0));
  return (
    <Frame label={`${place}的天气`}>
      <header className={styles.head}>
        <b>{place}</b>
        <Units unit={unit} />
      </header>
      <Sight key={selected ?? "now"} weather={weather} unit={unit} selected={selected} />
      <section className={styles.days} aria-label="每日预报">
        <small>每日预报</small>
        {shown.map((day, index) => {
          // With nothing selected the first row counts as pressed. Pressing it, or the selected
          // row again, returns to now. A chance of rain is written from 10% up, the same limit
          // that `likely` sets for the hours.
          const { label, picture } = sky(day.code);
          return (
            <button
              type="button"
              key={index}
              aria-pressed={index === (selected ?? 0)}
              onClick={() => setSelected(index === 0 || index === selected ? undefined : index)}
            >
              <span>{dayName(day.date, index)}</span>
              <span className={styles.sky}>
                <Sign name={picture} size={26} label={label} />
                {(day.pop ?? 0) >= 10 && <small className={styles.pop}>{day.pop}%</small>}
              </span>
              <span>{degrees(day.min, unit)}</span>
              <Range low={day.min ?? min} high={day.max ?? max} min={min} max={max} />
              <span>{degrees(day.max, unit)}</span>
            </button>
          );
        })}
      </section>
      {days.length > few && (
        <button
          type="button"
          className={styles.more}
          aria-expanded={expanded}
          onClick={() => setExpanded(!expanded)}
        >
          {expanded ? "收起" : "展开"}
          <Icon name="down" size={12} />
        </button>
      )}
      <footer className={styles.foot}>
        <span>{source || "Open-Meteo"}</span>
        {at !== undefined && <span>更新于 {clockOf(at, tz)}</span>}
      </footer>
    </Frame>
  );
}

/**
 * Without a label the alt text is empty, so screen readers pass over the picture.
 */
const Sign = ({ name, size, label = "" }: { name: PictureName; size: number; label?: string }) => (
  <img src={weatherIcon(name)} width={size} height={size} alt={label} draggable={false} />
);

const units: [Unit, string][] = [
  ["f", "°F"],
  ["c", "°C"],
];

/**
 * Keeps no state of its own: a press goes to `setUnit`, and the mark follows the `unit` that the
 * card hands down.
 */
const Units = ({ unit }: { unit: Unit }) => (
  <div className={styles.units} role="radiogroup" aria-label="温度单位">
    {units.map(([value, label]) => (
      // biome-ignore lint/a11y/useSemanticElements: two buttons that look like one switch
      <button
        type="button"
        role="radio"
        key={value}
        aria-checked={unit === value}
        onClick={() => setUnit(value)}
      >
        {label}
      </button>
    ))}
  </div>
);

/** How it is now or on the selected day, and its hours. */
function Sight({ weather, unit, selected }: { weather: Weather; unit: Unit; selected?: number }) {
  // The card gives this a key made from the selection, so another day mounts it afresh and its
  // list of hours starts unscrolled.
  const { days, now } = weather;
  // Now is shown with the first day's highest and lowest, so `days` must hold at least one entry.
  const day = days[selected ?? 0]!;
  const chosen = selected !== undefined;
  // Only the present has a flag for day or night; a chosen day gets its daytime picture.
  const { label, picture } = chosen ? sky(day.code) : sky(now.code, now.day);
  const span = `最高 ${degrees(day.max, unit)} 最低 ${degrees(day.min, unit)}`;
  // Empty for now, which lets the heading of the hours fall back to its general title.
  const name = chosen ? dayName(day.date, selected, true) : "";
  const hours = hoursFor(weather, unit, selected);
  // One hour with a chance is enough to give every entry that line. The others hold a no-break
  // space, which keeps the temperatures level.
  const wet = hours.some(({ pop }) => pop !== undefined);
  return (
    <div className={styles.sight}>
      <div className={styles.now}>
        <Sign name={picture} size={64} />
        <b>{degrees(chosen ? day.max : now.temp, unit)}</b>
        <p>
          <span>{label}</span>
          <small>{joined(chosen ? name : `体感 ${degrees(now.feels, unit)}`, span)}</small>
          <small>
            {chosen
              ? `降水概率 ${day.pop ?? 0}%`
              : `风速 ${now.wind ?? "–"} km/h · 湿度 ${now.humidity ?? "–"}%`}
          </small>
        </p>
      </div>
      {hours.length > 0 && (
        <section className={styles.hours} aria-label={name || "逐小时预报"}>
          <small>{name || "逐小时预报"}</small>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it */}
          <ol tabIndex={0}>
            {hours.map(({ label, picture, text, pop, sun }) => (
              <li key={label} data-sun={sun}>
                <span>{label}</span>
                <Sign name={picture} size={26} />
                {wet && <small className={styles.pop}>{pop === undefined ? "\u00a0" : `${pop}%`}</small>}
                <b>{text}</b>
              </li>
            ))}
          </ol>
        </section>
      )}
    </div>
  );
}

/** Where a day's temperatures lie among those of all days. */
function Range({ low, high, min, max }: Record<"low" | "high" | "min" | "max", number>) {
  // At least one degree, so equal temperatures do not divide by zero. On a scale from 5 to 25, a
  // day from 10 to 18 starts at 25% and is 40% wide. Left stops at 96% and width at 4%, so even a
  // flat day at the very top stays visible within the track.
  const span = Math.max(1, max - min);
  return (
    <i className={styles.range} aria-hidden="true">
      <i
        style={{
          left: `${Math.min(96, ((low - min) / span) * 100)}%`,
          width: `${Math.max(4, ((high - low) / span) * 100)}%`,
          background: `linear-gradient(to right, ${tempColor(low)}, ${tempColor(high)})`,
        }}
      />
    </i>
  );
}
