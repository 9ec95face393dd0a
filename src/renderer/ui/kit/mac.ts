/** Meetings are recorded only there, and the window's own buttons stand in the page. */
export const onMac =
  /mac/i.test(navigator.userAgent) &&
  !/iPhone|iPad/.test(navigator.userAgent) &&
  navigator.maxTouchPoints < 2;
