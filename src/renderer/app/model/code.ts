/** The fence of the code block that a line begins, if it begins one. */
export const fenceOf = (line: string): string | undefined => /^\s*(`{3,}(?=[^`]*$)|~{3,})/.exec(line)?.[1];

/** Whether a line ends the code block that began with that fence. */
export const endsCode = (line: string, fence: string): boolean =>
  /^\s*(`{3,}|~{3,})\s*$/.exec(line)?.[1]?.startsWith(fence) === true;
