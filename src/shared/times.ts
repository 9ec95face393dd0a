export const two = (value: number): string => String(value).padStart(2, "0");

/** A day and minute in local time, as in 3月5日 09:07. */
export function when(time: number): string {
  const date = new Date(time);
  return `${date.getMonth() + 1}月${date.getDate()}日 ${two(date.getHours())}:${two(date.getMinutes())}`;
}
