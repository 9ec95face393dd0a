/** The file in which a Bot finds the person's description of it. */
export const aboutFile = (about: string): string =>
  about && `<!-- halvex:about:start -->\n## 用户给你的描述\n\n${about}\n<!-- halvex:about:end -->\n`;
