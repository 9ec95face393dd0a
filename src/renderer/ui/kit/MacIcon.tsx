export interface MacIconProps {
  /** An ability of the Mac: calendar, reminders, notes, obsidian, messages, mail, location, shell, screen, vault. */
  id: string;
  size?: number;
}

export function MacIcon({ id, size = 36 }: MacIconProps) {
  return <svg className="mac-icon" width={size} height={size} data-id={id} aria-hidden="true" />;
}
