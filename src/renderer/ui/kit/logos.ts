const pasted = new Set([
  "airtable",
  "asana",
  "atlassian",
  "cloudflare",
  "github",
  "notion",
  "resend",
  "sentry",
  "vercel",
]);

const pictures = import.meta.glob<string>("../../assets/logos/*.svg", {
  eager: true,
  query: "?url&no-inline",
  import: "default",
});

/** The logo of an outside app by its id; the entry for pasted tokens has the app's own. */
export const appLogos: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(pictures).flatMap(([path, address]) => {
    const id = path.slice(path.lastIndexOf("/") + 1, -".svg".length);
    return [id, ...(pasted.has(id) ? [`${id}-token`] : [])].map((one) => [one, address]);
  }),
);

/** Those drawn in one dark colour, which a dark page turns light. */
export const monoLogos: ReadonlySet<string> = new Set(
  ["github", "notion", "resend", "vercel"].flatMap((id) => [id, `${id}-token`]).concat("x"),
);
