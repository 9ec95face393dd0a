/*
 * Draws a small SVG picture for an ability, chosen by its id. `MacIcon` sets up the 40 by 40 grid
 * and a name for a gradient, then `Glyph` takes one of three ways: a calendar page made from
 * today's date, fixed shapes on a white plate, or a table entry with two colours and a picture.
 * The plate comes first in each of them, because SVG paints in document order and a later plate
 * would cover the picture. An id that fits none still gets a grey plate.
 */
import { type ReactNode, useId } from "react";

interface MacIconProps {
  /** An ability of the Mac: calendar, reminders, notes, obsidian, messages, mail, location, shell, screen, vault. */
  id: string;
  /**
   * In pixels, while the shapes keep to the grid of 40: at 36 one grid unit is 0.9 pixels wide.
   */
  size?: number;
}

/** The coloured mark of something that the Mac can do. */
export function MacIcon({ id, size = 36 }: MacIconProps) {
  // `url(#…)` looks an id up in the whole document, so two icons of the same ability need
  // different names. With a shared one, the second would depend on the first one's gradient and
  // could lose its fill when that is removed.
  const gradient = `mac-${id}-${useId()}`;
  return (
    <svg className="mac-icon" width={size} height={size} viewBox="0 0 40 40" aria-hidden="true">
      <Glyph id={id} gradient={gradient} />
    </svg>
  );
}

/**
 * Indexed by `getDay()`, which counts from 0 for Sunday, so Sunday has to stay first.
 */
const weekdays = ["周日", "周一", "周二", "周三", "周四", "周五", "周六"];

/**
 * Covers the whole grid. The fill may be a colour or a reference to a gradient.
 */
const Plate = ({ fill }: { fill: string }) => <rect width="40" height="40" rx="9.5" fill={fill} />;

function Calendar() {
  // Local time, read at each render: on Wednesday the 5th `getDay()` is 3, which gives 周三 above a
  // 5.
  const today = new Date();
  return (
    <>
      <Plate fill="#ffffff" />
      <text x="20" y="12.5" textAnchor="middle" fontSize="6.6" fontWeight="600" fill="#F2453D">
        {weekdays[today.getDay()]}
      </text>
      <text x="20" y="31" textAnchor="middle" fontSize="18" letterSpacing="-.5" fill="#1d1d1f">
        {today.getDate()}
      </text>
    </>
  );
}

/**
 * The rows lie at 12.5, 20 and 27.5, so the middle one is at the centre of the grid. The colour is
 * also the key, so no two rows may share one.
 */
const reminders = ["#0A84FF", "#FF9F0A", "#FF453A"].map((fill, row) => (
  <g key={fill} transform={`translate(0 ${12.5 + row * 7.5})`}>
    <circle cx="11" r="2.6" fill={fill} />
    <rect x="16.5" y="-.65" width="15" height="1.3" rx=".65" fill="#d9d9de" />
  </g>
));

/**
 * The yellow band repeats the plate's corner radius of 9.5 at its top; a change to one needs the
 * same change to the other, or the corners no longer meet.
 */
const notes = (
  <>
    <path d="M0 12V9.5A9.5 9.5 0 0 1 9.5 0h21A9.5 9.5 0 0 1 40 9.5V12Z" fill="#FFD52E" />
    <path d="M8 18h24M8 24h24M8 30h16" stroke="#d9d9de" strokeWidth="1.3" strokeLinecap="round" />
  </>
);

/** Pictures on a plate that runs from the first colour down to the second. */
const coloured: Record<string, { from: string; to: string; picture: ReactNode }> = {
  obsidian: {
    from: "#8B6CF0",
    to: "#5B3FD1",
    picture: (
      <>
        <path
          d="M21.5 7.5 12 15.2a2 2 0 0 0-.7 1.2L9.8 24a2 2 0 0 0 .5 1.7l6 6.2a2 2 0 0 0 1.3.6l7.2.5a2 2 0 0 0 1.9-1l3.4-6.3a2 2 0 0 0 .1-1.6L24.6 8.3a2 2 0 0 0-3.1-.8Z"
          fill="#ffffff"
          fillOpacity=".92"
        />
        <path
          d="M22.6 7.6 18.4 18l4.4 14.6M18.4 18l-8.3 6.5M18.4 18l11.7 7"
          fill="none"
          stroke="#8B6CF0"
          strokeWidth="1.1"
          strokeLinejoin="round"
        />
      </>
    ),
  },
  messages: {
    from: "#6CF07E",
    to: "#1EC33C",
    picture: (
      <path
        d="M20 9c7.2 0 12.5 4.4 12.5 10S27.2 29 20 29c-1.5 0-2.9-.2-4.2-.55-1.3 1.25-3.3 2.25-5.7 2.45-.6.05-.85-.6-.45-1 1-1.05 1.6-2.3 1.7-3.6C8.9 24.5 7.5 21.9 7.5 19 7.5 13.4 12.8 9 20 9Z"
        fill="#ffffff"
      />
    ),
  },
  mail: {
    from: "#4FB2FF",
    to: "#1677F2",
    picture: (
      <>
        <rect x="7.5" y="11.5" width="25" height="17.5" rx="2.8" fill="#ffffff" />
        <path
          d="m9.2 13.6 9.1 8.1a2.5 2.5 0 0 0 3.4 0l9.1-8.1"
          fill="none"
          stroke="#2D8DF7"
          strokeWidth="1.5"
          strokeLinecap="round"
        />
      </>
    ),
  },
  location: {
    from: "#5AA9FF",
    to: "#2370F2",
    picture: (
      <>
        <path
          d="M20 7.5a9 9 0 0 1 9 9c0 5.8-5 11.3-7.7 14.9a1.6 1.6 0 0 1-2.6 0C16 27.8 11 22.3 11 16.5a9 9 0 0 1 9-9Z"
          fill="#ffffff"
        />
        <circle cx="20" cy="16.5" r="3.4" fill="#3B86F6" />
      </>
    ),
  },
  shell: {
    from: "#3a3a3c",
    to: "#1c1c1e",
    picture: (
      <>
        <rect x=".5" y=".5" width="39" height="39" rx="9" fill="none" stroke="#ffffff" strokeOpacity=".14" />
        <path
          d="m10.5 14 6 6-6 6M20 26.5h9.5"
          fill="none"
          stroke="#ffffff"
          strokeWidth="2.4"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </>
    ),
  },
  screen: {
    from: "#B9A6FF",
    to: "#7B5CF5",
    picture: (
      <>
        <rect x="7.5" y="10" width="25" height="16.5" rx="2.6" fill="#ffffff" />
        <path d="M15.5 30.5h9" stroke="#ffffff" strokeWidth="2.2" strokeLinecap="round" />
        <path
          d="M17.6 13.7v8.3c0 .5.6.7.9.4l1.7-1.8 1.3 2.7 1.7-.8-1.3-2.7h2.4c.5 0 .7-.6.4-.9l-6.3-5.7c-.3-.3-.8 0-.8.5Z"
          fill="#7B5CF5"
        />
      </>
    ),
  },
  vault: {
    from: "#FFD36B",
    to: "#F5A524",
    picture: (
      <>
        <path d="M14.5 18.5v-4a5.5 5.5 0 0 1 11 0v4" fill="none" stroke="#ffffff" strokeWidth="2.6" />
        <rect x="10.5" y="17.5" width="19" height="14" rx="3.2" fill="#ffffff" />
        <path d="M20 23.3v2.7" stroke="#F5A524" strokeWidth="2.6" strokeLinecap="round" />
      </>
    ),
  },
};

/**
 * The ids with a white plate are settled before the table is asked, since they have no entry in
 * it.
 */
function Glyph({ id, gradient }: { id: string; gradient: string }) {
  if (id === "calendar") return <Calendar />;
  if (id === "reminders" || id === "notes") {
    return (
      <>
        <Plate fill="#ffffff" />
        {id === "notes" ? notes : reminders}
      </>
    );
  }
  const glyph = coloured[id];
  // The id is any string, so the lookup can come back empty although the table's type doesn't say
  // so; reading the colours would then throw.
  if (!glyph) return <Plate fill="#d1d1d6" />;
  // Equal x values and a y from 0 to 1 make the gradient run straight down the plate.
  return (
    <>
      <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
        <stop stopColor={glyph.from} />
        <stop offset="1" stopColor={glyph.to} />
      </linearGradient>
      <Plate fill={`url(#${gradient})`} />
      {glyph.picture}
    </>
  );
}
