import type { Message } from "../../message.ts";

/** A part of the gallery's chat; `at` tells the time of a step, `now` when the chat is made. */
export type Stretch = (at: (step: number) => number, now: number) => Message[];

/** A photo, 480 pixels wide. */
export const photo = (id: string): string => `https://images.unsplash.com/photo-${id}?w=480&q=80`;
