/** The keys are a Mac's, and the window's own buttons stand in the page. */
export const onMac =
  /mac/i.test(navigator.userAgent) &&
  !/iPhone|iPad/.test(navigator.userAgent) &&
  navigator.maxTouchPoints < 2;

/** That key with Command on a Mac, elsewhere with Control. */
export const commands = (
  { key, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent,
  letter: string,
): boolean => key.toLowerCase() === letter && !altKey && !shiftKey && metaKey === onMac && ctrlKey === !onMac;

/** Whether Bots can use this computer and meetings are recorded here. */
export let macAbilities = onMac;

/** The demo shows what a Mac can do, wherever it is opened. */
export function playMac(): void {
  macAbilities = true;
}
