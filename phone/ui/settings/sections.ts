export type SettingsPage = "general" | "computer" | "permissions" | "vault" | "usage" | "about";

export const titles: Readonly<Record<SettingsPage, string>> = {
  general: "通用",
  computer: "Bot 电脑与设备",
  permissions: "权限",
  vault: "保管库",
  usage: "用量",
  about: "关于",
};

const homes: Readonly<Record<string, SettingsPage>> = {
  appearance: "general",
  notify: "general",
  bot: "general",
  "this-mac": "computer",
  devices: "computer",
  computer: "computer",
  backups: "computer",
  connection: "computer",
  permissions: "permissions",
  vault: "vault",
  usage: "usage",
  about: "about",
};

/** On a phone Bots may do nothing, and it keeps nothing for them: there a word says where these are. */
export const isForComputers = (section: string): boolean => section === "permissions" || section === "vault";

/** The page on which a section stands. */
export function homeOf(section = "", phone = false): SettingsPage | undefined {
  if (phone && isForComputers(section)) return "computer";
  return Object.hasOwn(homes, section) ? homes[section] : undefined;
}
