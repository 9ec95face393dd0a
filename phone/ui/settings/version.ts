export const versionOf = ({ version, packaged }: { version: string; packaged: boolean }): string =>
  `${version}${packaged ? "" : "（开发版）"}`;
