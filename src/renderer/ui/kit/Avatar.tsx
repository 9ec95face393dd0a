import { type CSSProperties, memo, useEffect, useRef, useState } from "react";
import {
  type Color,
  colors,
  fillsOf,
  type Layer,
  type Legs,
  type Look,
  layerPath,
  outlinePath,
  type Part,
  partPath,
  type Shape,
  shade,
  silhouettePath,
  sizeOf,
} from "../../app/model/looks.ts";
import { active, type Cue, type Mood } from "../../app/model/mood.ts";
import "./Avatar.css";
import { useHeld } from "./held.ts";

interface AvatarProps {
  look: Look;
  /** 14 to 120. */
  size?: number;
  /** Stands for the mood "working". */
  busy?: boolean;
  mood?: Mood | Cue;
}

/** A Bot's face, which shows what the Bot is doing. */
export const Avatar = memo(function Avatar({ look, size = 32, busy = false, mood }: AvatarProps) {
  const held = useHeld(mood ?? (busy ? "working" : "idle"));
  const marks = {
    "data-shape": look.shape,
    "data-busy": active.has(held) ? "" : undefined,
  };
  if (!look.photo) return <Figure look={look} size={size} mood={held} marks={marks} />;
  return (
    <span className="avatar" {...marks} style={{ width: size, height: size }}>
      <img className="photo" src={`data:image/jpeg;base64,${look.photo}`} alt="" draggable={false} />
    </span>
  );
});

/** Smaller figures are flat. */
const leastSolid = 22;
/** Smaller ones are solid only while they turn: otherwise nobody sees their depth, which costs each frame of the page. */
const alwaysSolid = 50;
/** As long as a figure hardly turns, nobody can look between its slices. */
const restingSlices = 4;
const hardlyTurns = new Set<Mood | Cue>(["idle", "listening", "glance"]);
/** What a figure does last in a mood. */
const lastMoves = new Set(["avatar-idle", "avatar-listening"]);
const pokeMs = 1400;

interface FigureProps {
  look: Look;
  size: number;
  mood: Mood | Cue;
  marks: object;
}

function Figure({ look, size, mood, marks }: FigureProps) {
  const [poked, setPoked] = useState(false);
  /** The mood in which it has come to rest. */
  const [rested, rest] = useState<Mood | Cue | undefined>("idle");
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const rests = rested !== undefined && !poked && (mood === rested || hardlyTurns.has(mood));
  if (rested !== undefined && !rests) rest(undefined);

  const poke = () => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setPoked(false), pokeMs);
    setPoked(true);
  };

  const flat = size < leastSolid;
  const solid = !flat && (!rests || size >= alwaysSolid);
  const depth = 0.16 * size;
  const box = {
    "--size": `${size}px`,
    "--depth": `${flat ? 0 : depth}px`,
    "--offset": `${-offsetOf(look)}s`,
  } as CSSProperties;
  return (
    <span
      className="avatar figure"
      {...marks}
      data-mood={mood}
      data-solid={solid ? "" : undefined}
      data-poked={poked ? "" : undefined}
      style={box}
      onPointerDown={poke}
      onAnimationEnd={({ animationName }) => lastMoves.has(animationName) && !poked && rest(mood)}
    >
      <span className="body">
        {solid && <Slices look={look} depth={depth} rests={rests} />}
        <svg className="face" viewBox={grid(look)} aria-hidden="true">
          {faceOf(`${look.shape} ${look.color}`)}
        </svg>
      </span>
    </span>
  );
}

const grid = ({ shape }: Look) => `0 0 ${sizeOf(shape)} ${sizeOf(shape)}`;

/** Figures of different looks don't move in step. */
const offsetOf = ({ shape, color }: Look): number =>
  ([...shape, ...color].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % 37) / 5;

function Slices({ look, depth, rests }: { look: Look; depth: number; rests: boolean }) {
  const all = Math.min(24, Math.max(restingSlices, Math.ceil(1.5 * depth)));
  const last = (rests ? restingSlices : all) - 1;
  /** The back has the colour of the front: its edge is never wider than among all slices. */
  const edge = depth / all;
  const front = colors[look.color];
  const side = shade(front, look.color === "ink" || look.color === "slate" ? -0.2 : 0.38);
  return Array.from({ length: last + 1 }, (_, slice) => (
    <span
      key={slice}
      className="slice"
      style={{
        transform: `translateZ(${slice === last ? -depth : ((edge - depth) * (slice + 1)) / last}px)`,
        backgroundImage: sliceOf(`${look.shape} ${slice === last ? front : side}`),
      }}
    />
  ));
}

/** As a picture: an `svg` in depth would be drawn twice in each frame. */
const sliceOf = once((key: `${Shape} ${string}`) => {
  const [shape, fill] = key.split(" ") as [Shape, string];
  const size = sizeOf(shape);
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" shape-rendering="crispEdges"><path fill="${fill}" d="${silhouettePath(shape)}"/></svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(picture)}")`;
});

const bodyLayers: readonly Layer[] = ["body", "skin", "deep", "nose", "white", "scarf", "tails"];
const bodyParts: readonly Part[] = ["main", "top", "legsLeft", "legsRight"];

/** What a shape's front is made of, worked out once. */
const pathsOf = once((shape: Shape) =>
  bodyParts.map((part) => ({
    part,
    layers: bodyLayers
      .map((layer) => ({ layer, path: partPath(shape, layer, part) }))
      .filter(({ path }) => path !== ""),
  })),
);

/** A figure's front, made once per look. */
const faceOf = once((key: `${Shape} ${Color}`) => {
  const [shape, color] = key.split(" ") as [Shape, Color];
  const fills = fillsOf(color);
  return (
    <>
      {(color === "snow" || color === "ink") && <path className={`rim ${color}`} d={silhouettePath(shape)} />}
      {pathsOf(shape).map(({ part, layers }) => (
        <g key={part} className={part}>
          {layers.map(({ layer, path }) => (
            <path key={layer} className={layer} d={path} fill={fills[layer]} />
          ))}
        </g>
      ))}
      <g className="gaze">
        <g className="eyes">
          <path d={layerPath(shape, "eyes")} fill={fills.eyes} />
          <path d={layerPath(shape, "skinEyes")} fill={fills.skinEyes} />
        </g>
      </g>
    </>
  );
});

/** Remembers the answer for each key. */
function once<K, V>(make: (key: K) => V): (key: K) => V {
  const known = new Map<K, V>();
  return (key) => {
    const value = known.get(key) ?? make(key);
    known.set(key, value);
    return value;
  };
}

interface LayersProps {
  look: Look;
  /** A walking frame; only the brand figure has them. */
  legs?: Legs;
}

/** The flat figure of a look with its outline, for a drawing on the figure's grid. */
export function Layers({ look, legs }: LayersProps) {
  return (
    <>
      <path className="edge" d={outlinePath(look.shape, legs)} />
      {bodyLayers.map((layer) => (
        <path key={layer} d={layerPath(look.shape, layer, legs)} fill={fillsOf(look.color)[layer]} />
      ))}
    </>
  );
}
