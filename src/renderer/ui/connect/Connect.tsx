/** What the main window shows while it has no gateway. */
export function Connect() {
  return <main />;
}
