// The longer self-checks, loaded by themselves: they read a chat as a window does.
export { cardcheck as card } from "./card.ts";
export { groupcheck as group } from "./group.ts";
export { clearLeftovers } from "./leftovers.ts";
export { reactcheck as react } from "./react.ts";
export { roomcheck as room } from "./room.ts";
export { watchcheck as watch } from "./watch.ts";
