/** The keys are a Mac's, and the window's own buttons stand in the page. */
export const onMac =
  /mac/i.test(navigator.userAgent) &&
  !/iPhone|iPad/.test(navigator.userAgent) &&
  navigator.maxTouchPoints < 2;

/** Whether Bots can use this computer and meetings are recorded here. */
export let macAbilities = onMac;

/** The demo shows what a Mac can do, wherever it is opened. */
export function playMac(): void {
  macAbilities = true;
}
