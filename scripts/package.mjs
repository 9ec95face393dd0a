// Makes the application for a Mac, into .build/mac: npm run package [-- --arch x64]
// What only a Mac can show of it is listed in mac-hour.md beside this file.
//
// It opens on this Mac alone, unless HALVEX_SIGN_IDENTITY names the certificate that signs it ("Developer ID
// Application: …") and HALVEX_NOTARY_PROFILE the keychain profile with which Apple is asked to pass it
// (xcrun notarytool store-credentials).
//
// What is not built here comes from the folder HALVEX_PARTS, as far as it is there: "host", the gateway that runs on a
// Mac; "bin", the programs that hear meetings and dictation; "Helpers", the application that works the screen.
import { spawnSync } from "node:child_process";
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { build, bundle } from "./build.mjs";
import { notarize } from "./notary.mjs";
import { ensurePackages } from "./packages.mjs";
import { closeDoors, nameProgram } from "./program.mjs";
import { give, root, say } from "./run.mjs";

const { values } = parseArgs({ options: { arch: { type: "string", default: process.arch } } });
const {
  HALVEX_PARTS: parts,
  HALVEX_SIGN_IDENTITY: identity,
  HALVEX_NOTARY_PROFILE: notary,
  HALVEX_UPDATE_KEY: updateKey,
} = process.env;
if (notary && !identity)
  give("HALVEX_NOTARY_PROFILE needs HALVEX_SIGN_IDENTITY: Apple passes only what is signed.");
if (parts && !existsSync(parts)) give(`HALVEX_PARTS names a folder that isn't there: ${parts}`);
const out = join(root, ".build/mac");
const app = join(out, "app");

await ensurePackages();
await build();
const { name, version, description, halvexDemo, ...its } = JSON.parse(
  readFileSync(join(root, "package.json"), "utf8"),
);
// The demo stands beside the application, and takes none of its links.
const productName = halvexDemo ? `${its.productName} Demo` : its.productName;
const bundleId = halvexDemo ? "example.halvex.bot.demo" : "example.halvex.bot";

rmSync(out, { recursive: true, force: true });
mkdirSync(app, { recursive: true });
// Nothing is installed beside a packaged application: all that a part of the shell imports goes into its files.
for (const [input, file, begins] of [
  ["src/main/index.ts", "main.js", true],
  ["src/main/convert/reader.ts", "workbook.js"],
  ["src/main/checks/checks.ts", "checks.js"],
])
  await bundle({
    input,
    file: `mac/app/.build/shell/${file}`,
    external: ["electron"],
    begins,
    sourcemap: false,
  });
cpSync(join(root, ".build/shell/preload.cjs"), join(app, ".build/shell/preload.cjs"));
cpSync(join(root, ".build/pages"), join(app, ".build/pages"), { recursive: true });
const own = { halvexBundleId: bundleId, halvexDemo, ...(updateKey && { halvexUpdateKey: updateKey }) };
const about = {
  name,
  productName,
  version,
  description,
  type: "module",
  main: ".build/shell/main.js",
  ...own,
};
writeFileSync(join(app, "package.json"), JSON.stringify(about, null, 2));

/** The system's picture format holds a PNG as it stands. */
function writeIcon(file) {
  const picture = readFileSync(join(root, "resources/icon.png"));
  const head = (type, length) => {
    const bytes = Buffer.alloc(8);
    bytes.write(type, "latin1");
    bytes.writeUInt32BE(length, 4);
    return bytes;
  };
  const entry = Buffer.concat([head("ic10", picture.length + 8), picture]);
  writeFileSync(file, Buffer.concat([head("icns", entry.length + 8), entry]));
  return file;
}

/** Updates are told apart by when they were made: 261223.1408. */
const buildNumber = (now = new Date()) =>
  now.toISOString().replace(/^..(..)-(..)-(..)T(..):(..).*$/, "$1$2$3.$4$5");

/**
 * What the hardened runtime must let it do: run its pages' scripts, hear the person, work other applications, and ask
 * for what the Bots' commands want. Without its line here the system refuses, and asks nobody.
 */
const entitlements = [
  "com.apple.security.cs.allow-jit",
  "com.apple.security.device.audio-input",
  "com.apple.security.device.camera",
  "com.apple.security.automation.apple-events",
  "com.apple.security.personal-information.calendars",
  "com.apple.security.personal-information.reminders",
  "com.apple.security.personal-information.addressbook",
  "com.apple.security.personal-information.photos-library",
  "com.apple.security.personal-information.location",
];

/** The gateway's own runtime also loads what Bots install later, which nobody has signed. */
const hostEntitlements = [
  "com.apple.security.cs.allow-jit",
  "com.apple.security.cs.allow-unsigned-executable-memory",
  "com.apple.security.cs.disable-library-validation",
];

/** Why it asks; the system shows each with its own question. */
const calendars = "你允许后，Bot 用它看日程和新建日程。";
const reminders = "你允许后，Bot 用它看提醒事项和新建提醒事项。";
const folders = "你让 Bot 处理这里的文件时，它要读写这个文件夹。";
const commands = "你让 Bot 运行的命令要用它。";
const reasons = {
  NSAppleEventsUsageDescription: "你允许后，Bot 用它读写日历、提醒事项和备忘录。",
  NSCalendarsFullAccessUsageDescription: calendars,
  NSCalendarsUsageDescription: calendars, // before macOS 14
  NSRemindersFullAccessUsageDescription: reminders,
  NSRemindersUsageDescription: reminders,
  NSLocalNetworkUsageDescription: "你的网关在自己的网络里时，Halvex Bot 要连接到它。",
  NSMicrophoneUsageDescription: "听写和会议记录要听到你说的话。",
  NSSpeechRecognitionUsageDescription: "听写和会议记录把说的话变成文字。",
  NSAudioCaptureUsageDescription: "会议记录要听到电脑里放出来的声音。",
  NSDesktopFolderUsageDescription: folders,
  NSDocumentsFolderUsageDescription: folders,
  NSDownloadsFolderUsageDescription: folders,
  NSRemovableVolumesUsageDescription: folders,
  NSNetworkVolumesUsageDescription: folders,
  NSFileProviderDomainUsageDescription: folders,
  NSContactsUsageDescription: commands,
  NSPhotoLibraryUsageDescription: commands,
  NSLocationUsageDescription: commands,
  // Electron's own texts for these are English.
  NSCameraUsageDescription: commands,
  NSBluetoothAlwaysUsageDescription: commands,
  NSBluetoothPeripheralUsageDescription: commands,
};

/** The system's own dialogs and menus speak a language that the application has, and its pages know only Chinese. */
function speakChinese(resources) {
  for (const name of readdirSync(resources))
    if (name.endsWith(".lproj") && name !== "zh_CN.lproj")
      rmSync(join(resources, name), { recursive: true, force: true });
}

function change(file, how) {
  if (!existsSync(file)) return;
  const bytes = readFileSync(file);
  how(bytes);
  writeFileSync(file, bytes);
}

const part = (folder) => parts && existsSync(join(parts, folder)) && join(parts, folder);

const { packager } = await import("@electron/packager");
const [folder] = await packager({
  dir: app,
  out,
  platform: "darwin",
  arch: values.arch,
  quiet: true,
  name: productName,
  appBundleId: bundleId,
  appVersion: version,
  buildVersion: buildNumber(),
  appCategoryType: "public.app-category.productivity",
  darwinDarkModeSupport: true,
  icon: writeIcon(join(out, "icon.icns")),
  protocols: halvexDemo ? [] : [{ name: productName, schemes: ["halvexbot"] }],
  extendInfo: {
    CFBundleDevelopmentRegion: "zh_CN",
    LSAppNapIsDisabled: true, // without a window in sight it still serves the Bots
    ...reasons,
  },
  // The shell reads its pages and removes old versions as plain files.
  asar: false,
  prune: false,
  electronVersion: JSON.parse(readFileSync(join(root, "node_modules/electron/package.json"), "utf8")).version,
  electronZipDir: process.env.HALVEX_ELECTRON_ZIPS,
  extraResource: [
    join(root, "resources/icon.png"),
    join(root, "resources/dock"),
    ...["host", "bin"].map(part).filter(Boolean),
  ],
  afterCopyExtraResources: [
    (template, _version, _platform, _arch, done) => {
      const contents = join(template, `${productName}.app/Contents`);
      speakChinese(join(contents, "Resources"));
      const helpers = part("Helpers");
      if (helpers) cpSync(helpers, join(contents, "Helpers"), { recursive: true, verbatimSymlinks: true });
      change(join(contents, "MacOS", productName), (bytes) => nameProgram(bytes, bundleId));
      change(join(contents, "Frameworks/Electron Framework.framework/Electron Framework"), closeDoors);
      done();
    },
  ],
  ...(identity && {
    osxSign: {
      identity,
      continueOnError: false,
      // Fonts and pictures are sealed with the whole; signing each asks Apple's clock every time.
      ignore: (path) => /\/Resources\/app\/|\.(?:png|icns)$/.test(path),
      optionsForFile: (path) => ({
        hardenedRuntime: true,
        entitlements: path.includes("/Resources/host/") ? hostEntitlements : entitlements,
      }),
    },
  }),
}).catch(({ name, message }) => {
  const [, missing] = /spawn (\S+) ENOENT/.exec(message) ?? [];
  const unfetched = /^(Request|Read|Timeout|HTTP)Error$/.test(name);
  const reason = missing
    ? `only a Mac has ${missing}, which signs it`
    : unfetched
      ? `Electron could not be fetched (${message}). HALVEX_ELECTRON_ZIPS may name a folder with its archive`
      : message;
  give(`The application could not be made: ${reason}`);
});

const made = join(folder, `${productName}.app`);
if (!identity && process.platform === "darwin") {
  // A changed bundle runs on Apple's own processors only with some signature, if it be nobody's.
  const { status } = spawnSync("/usr/bin/codesign", ["--force", "--deep", "--sign", "-", made], {
    stdio: "inherit",
  });
  if (status !== 0) give("The application could not be signed, and would not open.");
}
if (notary) notarize(made, notary);
const left = !identity
  ? ", for this Mac alone: HALVEX_SIGN_IDENTITY names who signs it for others"
  : !notary
    ? ", signed; other Macs still refuse it: HALVEX_NOTARY_PROFILE has Apple pass it"
    : "";
say(`Made ${made}${left}.`);
