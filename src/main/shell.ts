import { join } from "node:path";
import { record } from "../shared/read.ts";
import type { GatewayEvent, LinkState } from "../shared/records.ts";
import { asked, data, desktop, first, folder, setupCode, variant } from "./begin.ts";
import { createDevice } from "./bridge/device.ts";
import { captureRegion } from "./capture/region.ts";
import { createSelfCheck } from "./checks/selfcheck.ts";
import { systemClock } from "./clock.ts";
import { createConvert } from "./convert/convert.ts";
import { Listeners } from "./desktop/listeners.ts";
import { createDictation } from "./dictate/dictate.ts";
import { createExecutors } from "./exec/executors.ts";
import { serveFavicons } from "./favicon/favicon.ts";
import { fileRequests } from "./files/requests.ts";
import { broadcast, handle } from "./handle.ts";
import { shellHandlers } from "./handlers.ts";
import { knowComputer } from "./link/computer.ts";
import { openConnection } from "./link/connection.ts";
import { Practice } from "./link/practice.ts";
import { openLocal } from "./local-settings/local-settings.ts";
import { createMcpLogin } from "./mcplogin/login.ts";
import { createMeetings } from "./meeting/meeting.ts";
import { breakHearer } from "./meeting/notice.ts";
import { createFetch } from "./net/fetch.ts";
import { openWeb } from "./net/web.ts";
import { startDemo } from "./place/demo.ts";
import { hostLayout } from "./place/layout.ts";
import { LocalGateway } from "./place/local-gateway.ts";
import { Places } from "./place/places.ts";
import { createPreview } from "./preview/preview.ts";
import { macPrograms } from "./programs.ts";
import { createQuick } from "./quick/quick.ts";
import { readTrial, tryScreen } from "./screen/trial.ts";
import { openSecrets } from "./secrets/secrets.ts";
import { lastingPlace } from "./update/bundle.ts";
import { createUpdates } from "./update/updates.ts";
import { createWatch } from "./watch/create.ts";
import { createCalm } from "./windows/calm.ts";
import { installContextMenu } from "./windows/context-menu.ts";
import { dockPicture, hopper } from "./windows/dock.ts";
import { appIcons } from "./windows/icons.ts";
import { DeepLinks, isAppLink, scheme } from "./windows/links.ts";
import { MainWindow } from "./windows/main.ts";
import { startMenu } from "./windows/menu.ts";
import { popOuts } from "./windows/popouts.ts";

const { brand, demoBuild, version } = variant;

/** In a development run another system's side can be tried. */
const platform = (!desktop.packaged && process.env.HALVEX_PLATFORM) || process.platform;

const programs = macPrograms(desktop);
const host = new LocalGateway({
  layout: hostLayout(variant),
  platform,
  tools: programs.host,
  clock: systemClock,
  bundles: [desktop.packaged ? join(desktop.resources, "host") : undefined, process.env.HALVEX_HOST_BUNDLE],
  source: join(folder, "../cloud/container"),
  proxyFor: (url) => desktop.proxyFor(url),
  application: desktop.packaged ? lastingPlace(process.execPath) : "",
});
/** Each part hears of the connection from the moment that it stands. */
const told = new Listeners<{ state: [LinkState]; event: [GatewayEvent] }>();
const connection = openConnection(desktop, {
  data,
  version,
  local: host,
  state: (state) => told.tell("state", state),
  // What the application tells its own windows no gateway may say.
  event: (event) => event.event.startsWith("host.") || told.tell("event", event),
});
const { link, signIn, vault } = connection;
told.on("state", (state) => broadcast(desktop, "stateChanged", state));
told.on("event", (event) => broadcast(desktop, "event", event));

const fetch = createFetch(connection.dial);
installContextMenu(desktop, createFetch(openWeb(connection.dial)));
const watch = createWatch(connection, host, (event) => broadcast(desktop, "watched", event));

const updates = createUpdates({
  data,
  variant,
  packaged: desktop.packaged,
  clock: systemClock,
  fetch,
  quit: () => desktop.quit(),
});
updates.onUpdate((state) => broadcast(desktop, "updateChanged", state));

const settings = openLocal(data);
if (first) settings.checkLocal();
const secrets = openSecrets(data, desktop);

const meetings = createMeetings({ platform, data, clock: systemClock, ...programs.meeting });
const hearBreak = breakHearer((words, bot) => {
  if (main.window?.focused) return;
  desktop.notify(words, () => main.reveal(bot && `halvexbot://bot?id=${encodeURIComponent(bot)}`));
});
meetings.onMeetingChange((state) => {
  broadcast(desktop, "meetingChanged", state);
  hearBreak(state);
});
told.on("state", ({ phase }) => {
  // Whoever has signed out neither sees that it still records nor could end it.
  if (phase === "unpaired") meetings.stopMeeting().catch(() => {});
});
const { calm, stir } = createCalm(desktop, systemClock);
const dictation = createDictation({
  platform,
  clock: systemClock,
  ...programs.dictation,
  send(event) {
    if (event.type === "partial") stir();
    broadcast(desktop, "dictation", event);
  },
});

const main = new MainWindow(desktop, systemClock);
desktop.on("opened", (window) => {
  /** The first page of a window takes no other one's place. */
  let pages = 0;
  const leave = () => {
    for (const part of [dictation, watch]) part.leave(window);
  };
  window.on("loaded", () => pages++ > 0 && leave());
  window.on("focus", () => void link.look());
  window.on("closed", leave);
});
/** The window that the person is in: dialogs belong to it. */
const current = () => desktop.windows.find((window) => window.focused) ?? main.window;
const quick = createQuick(desktop, main, data);
const selfCheck = createSelfCheck({
  // Whoever sets the surroundings of a finished application must not speak as the person.
  environment: desktop.packaged ? {} : process.env,
  clock: systemClock,
  call: (method, ...[params]) => link.call(method, { ...params }) as never,
  log: console.log,
  watch: (emit) => createWatch(connection, host, emit),
  showQuick: quick.showQuick,
  checks: () => import(new URL("checks.js", import.meta.url).href),
});

const executors = createExecutors({
  data,
  clock: systemClock,
  platform,
  programs,
  meetings,
  ...(!desktop.packaged && { vaults: process.env.HALVEX_OBSIDIAN_CONFIG }),
});
const device = createDevice({
  desktop,
  main,
  connection,
  local: host,
  settings,
  secrets,
  executors,
  clock: systemClock,
  version,
  platform,
  online: selfCheck.online,
});
told.on("state", device.hearState);
told.on("event", device.hearEvent);
told.on("event", selfCheck.hear);

const places = new Places({
  host,
  link,
  vault,
  announce: (status) => broadcast(desktop, "placeChanged", status),
  detachDevice: device.detach,
  openFolder: (path) => desktop.openFolder(path),
  async ask(question) {
    const window = await main.present();
    return device.ask({ ...question, ...(window && { window }) });
  },
});
const practice = new Practice(setupCode, joinGateway);
const links = new DeepLinks(
  device,
  main,
  {
    accept: (text) => signIn.accept(text),
    hostOf: connection.hostOf,
    pair: joinGateway,
    note: (reason) => !practice.joining && link.note(reason),
    joined: () => link.joined,
  },
  // A window that comes to the front takes the keys of whoever writes, be it a Bot.
  (work) => calm(() => void device.free().then(work)),
);
const hop = hopper(desktop, systemClock);
const own = shellHandlers({ desktop, connection, version, updates, join: (code) => links.joinByCode(code) });

handle(
  desktop,
  {
    ...own,
    ...fileRequests({ desktop, link, state: host.state, window: current }),
    ...createConvert({
      clock: systemClock,
      window: current,
      reader: new URL("workbook.js", import.meta.url),
      textutil: platform === "darwin" ? programs.textutil : null,
      sips: platform === "darwin" ? programs.sips : null,
    }),
    ...places.handlers,
    ...updates.handlers,
    ...(!demoBuild && quick.handlers),
    preview: createPreview(connection.dial, systemClock),
    captureScreen: () =>
      quick.hideQuickFor(() =>
        captureRegion({ allowed: () => desktop.mayRecordScreen, platform, tool: programs.screencapture }),
      ),
    popOut: popOuts(desktop, main),
    mcpLogin: createMcpLogin({
      send: (path, init) => link.request(path, init),
      cloud: () => (link.session ? new URL(link.session.origin).hostname : ""),
      owner: () => link.session,
      dial: connection.dial,
      browse: (url) => desktop.browse(url),
      clock: systemClock,
    }),
    appIcon: appIcons(),
    ...device.handlers,
    vaultList: secrets.vaultList,
    vaultPut: secrets.vaultPut,
    vaultDelete: secrets.vaultDelete,
    ...meetings.handlers,
    ...dictation.handlers,
  },
  {
    ...dictation.byWindow,
    watch: (from, on) => watch.show(from, on),
    call(from, method, params) {
      if (method === "browser.request") watch.hear(from, record(params));
      return own.call(method, params);
    },
    state(from) {
      device.listens(from);
      return link.state;
    },
  },
);

const trial = demoBuild && readTrial(process.argv);
if (asked) void desktop.ready.then(tellGateway);
else if (first) {
  if (!demoBuild) desktop.takeLinks(scheme);
  desktop.on("link", (url) => links.arrive(url));
  desktop.on("again", (args) => {
    const link = args.find(isAppLink);
    if (link) links.arrive(link);
    else main.focus();
  });
  desktop.on("activate", () => {
    hop();
    if (!links.ready) return;
    if (!main.window) main.open();
    else if (!main.window.visible && !main.window.minimized) void main.present();
  });
  desktop.on("allClosed", () => {
    if (process.platform !== "darwin") desktop.quit();
  });
  desktop.on("quitting", stop);
  void desktop.ready.then(start);
} else {
  // Of two copies the system hands a link to the one that it prefers, and only once that has begun.
  desktop.on("link", (url) => void desktop.claim(url));
  void desktop.ready.then(() => desktop.quit());
}

async function start(): Promise<void> {
  if (trial) {
    desktop.dock?.hide();
    await tryScreen(executors.screen, trial).catch((error: Error) =>
      console.error("[screen]", error.message),
    );
    return desktop.quit();
  }
  meetings.rescueMeetings();
  serveFavicons(desktop, { data, dial: connection.dial, clock: systemClock });
  if (!demoBuild) updates.startUpdates();
  link.restore();
  if (!demoBuild) void places.settle();
  if (!desktop.packaged) desktop.dock?.setIcon(dockPicture(desktop.resources, "rest"));
  const reveal = (url: string) => main.reveal(url);
  told.on("state", startMenu(desktop, brand, reveal, demoBuild ? null : updates, link.state));
  // The last to hear: it may join anew at once, of which the others hear then.
  told.on("state", (state) => practice.hear(state));
  if (!demoBuild) quick.startQuick();
  if (!main.window && !quick.startedHidden()) main.open();
  await links.begin(demoBuild ? [] : process.argv, connect);
}

/** What runs by itself, such as the gateway on this computer, outlives the application. */
function stop(): void {
  watch.leaveAll();
  meetings.stopMeetingNow();
  dictation.endDictation();
  executors.stop();
  updates.finishOnQuit();
  desktop.shortcuts.unregisterAll();
}

function failed(error: Error): void {
  link.fail(error.message);
}

function joinGateway(code: string): void {
  places
    .pairThenSettle(code)
    .then((reason) => (reason ? links.tell(reason, code) : undefined))
    .catch(failed);
}

async function connect(): Promise<void> {
  if (demoBuild) return startDemo(host, link);
  try {
    if (platform === "darwin") await knowComputer(data, vault, programs.ioreg);
    if (practice.begin(connection)) return;
    const { joining } = vault.read();
    if (joining) joinGateway(joining.code);
    else await link.start();
  } catch (error) {
    failed(error as Error);
  }
}

/** Says which gateway this person has joined, for whoever wants to start one beside the application. */
function tellGateway(): void {
  const { place, gateway = "" } = vault.read();
  console.log("gateway", !first ? "running" : place === "local" ? place : gateway);
  desktop.quit();
}
