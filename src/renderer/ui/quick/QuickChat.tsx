/** The panel that asks a Bot from anywhere. */
export function QuickChat() {
  return <main />;
}
