import { useMemo, useState } from "react";
import type { ChartCard } from "../../../app/model/results.ts";
import { tidy } from "../parts/card-texts.ts";
import { hue } from "../parts/hue.ts";
import { barOf, layoutOf, linesOf, plot, seriesName, space, tick, underTitle } from "./axis.ts";
import styles from "./Body.module.css";
import { slicesOf, square } from "./pie.ts";

interface ChartBodyProps {
  card: ChartCard;
  /** In the enlarged view. */
  wide?: boolean;
}

/** All of a chart: what it is about, the drawing, what its colours mean, and where it is from. */
export function ChartBody({ card, wide }: ChartBodyProps) {
  const { title, series, note, source } = card;
  const under = underTitle(card);
  return (
    <>
      <header className={styles.head}>
        <b>{title}</b>
        {under && <span>{under}</span>}
      </header>
      {card.chart === "pie" ? (
        <Pie card={card} side={wide ? 260 : square} />
      ) : (
        <>
          {series.length > 1 && (
            <ul className={styles.legend}>
              {series.map(({ name }, index) => (
                <li key={index}>
                  <Dot index={index} />
                  {seriesName(name, index)}
                </li>
              ))}
            </ul>
          )}
          <Plot card={card} />
        </>
      )}
      {(note || source) && (
        <footer className={styles.foot}>
          {note && <span>{note}</span>}
          {source && <span data-source="">来源：{source}</span>}
        </footer>
      )}
    </>
  );
}

const Dot = ({ index }: { index: number }) => (
  <i className={styles.dot} style={{ background: hue(index) }} aria-hidden="true" />
);

const share = (x: number) => `${(x / space.width) * 100}%`;

function Plot({ card }: { card: ChartCard }) {
  const { chart, title, labels, series, unit } = card;
  const [pointed, setPointed] = useState<number>();
  const layout = useMemo(() => layoutOf(card), [card]);
  const { scale, ticks, left, step, x, y, mark } = layout;
  const bars = chart === "bar";
  const anchor = (label: number) =>
    bars || (label > 0 && label < labels.length - 1) ? "middle" : label === 0 ? "start" : "end";
  return (
    <div className={styles.plot} onPointerLeave={() => setPointed(undefined)}>
      <svg viewBox={`0 0 ${space.width} ${space.height}`} role="img" aria-label={title}>
        {scale.ticks.map((value, index) => (
          <g key={value}>
            <line className={styles.grid} x1={left} x2={plot.right} y1={y(value)} y2={y(value)} />
            <text className={styles.mark} x={left - 6} y={y(value) + 3.5} textAnchor="end">
              {ticks[index]}
            </text>
          </g>
        ))}
        {labels.map((_, index) => (
          <text key={index} className={styles.mark} x={x(index)} y={162} textAnchor={anchor(index)}>
            {mark(index)}
          </text>
        ))}
        {pointed !== undefined && (
          <line className={styles.guide} x1={x(pointed)} x2={x(pointed)} y1={plot.top} y2={plot.bottom} />
        )}
        {series.map(({ values }, s) =>
          bars
            ? values.map((value, label) => {
                if (value === null) return null;
                const bar = barOf(layout, { series: s, count: series.length, label }, value);
                return (
                  <rect
                    key={`${s} ${label}`}
                    {...bar}
                    rx={Math.min(4, bar.width / 2)}
                    fill={hue(s)}
                    opacity={pointed === undefined || pointed === label ? 1 : 0.5}
                  />
                );
              })
            : linesOf(layout, values).map((points) => (
                <polyline key={`${s} ${points}`} className={styles.line} points={points} stroke={hue(s)} />
              )),
        )}
        {!bars &&
          pointed !== undefined &&
          series.map(({ values }, s) => {
            const value = values[pointed];
            return (
              typeof value === "number" && (
                <circle key={s} className={styles.point} cx={x(pointed)} cy={y(value)} r={4} fill={hue(s)} />
              )
            );
          })}
        {labels.map((_, index) => (
          <rect
            key={index}
            fill="transparent"
            x={bars ? left + index * step : x(index) - step / 2}
            y={plot.top}
            width={step}
            height={plot.bottom - plot.top}
            onPointerEnter={() => setPointed(index)}
          />
        ))}
      </svg>
      {pointed !== undefined && (
        <div
          className={styles.values}
          // As far along itself as along the drawing, it never leaves that.
          style={{ left: share(x(pointed)), translate: `-${share(x(pointed))}` }}
        >
          <span>{labels[pointed]}</span>
          {series.map(({ name, values }, s) => (
            <span key={s}>
              <Dot index={s} />
              {series.length > 1 && seriesName(name, s)}
              <b>{typeof values[pointed] === "number" ? tidy(values[pointed], unit) : "—"}</b>
            </span>
          ))}
        </div>
      )}
    </div>
  );
}

function Pie({ card, side }: { card: ChartCard; side: number }) {
  const [pointed, setPointed] = useState<number>();
  const slices = useMemo(() => slicesOf(card), [card]);
  const pointing = (index: number) => ({
    onPointerEnter: () => setPointed(index),
    onPointerLeave: () => setPointed(undefined),
  });
  return (
    <div className={styles.pie}>
      <svg
        viewBox={`0 0 ${square} ${square}`}
        style={{ width: side, height: side }}
        role="img"
        aria-label={card.title}
      >
        {slices.map(
          ({ path }, index) =>
            path && (
              <path
                key={index}
                className={styles.slice}
                d={path}
                fill={hue(index)}
                opacity={pointed === undefined || pointed === index ? 1 : 0.45}
                {...pointing(index)}
              />
            ),
        )}
        {pointed !== undefined && (
          <text className={styles.share} x={square / 2} y={76} textAnchor="middle">
            {slices[pointed]!.share}%
          </text>
        )}
      </svg>
      <ul>
        {slices.map(({ label, value, share }, index) => (
          <li key={index} {...pointing(index)}>
            <Dot index={index} />
            <span title={label}>{label}</span>
            <b>{tick(value, card.unit)}</b>
            <small>{share}%</small>
          </li>
        ))}
      </ul>
    </div>
  );
}
