/** Begins the label of a room's sessions; what the room is stands behind it as JSON. */
export const roomMark = "halvex-group|";
