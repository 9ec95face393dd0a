/*
 * Exposes a host object to the page, with calls and subscriptions carried over Electron's IPC, and
 * reports beforeinput events to the main process.
 */
import { contextBridge, ipcRenderer } from "electron";
import { type ChannelReply, channels, listeners } from "../shared/channels.ts";
import { createHost } from "../shared/host.ts";

contextBridge.exposeInMainWorld(
  "halvex",
  createHost("desktop", channels, listeners, {
    invoke: async (channel, args) => {
      const reply: ChannelReply = await ipcRenderer.invoke(channel, ...args);
      // A failure arrives as data and becomes an exception only here.
      if (!reply.ok) throw new Error(reply.message);
      return reply.json === undefined ? reply.value : JSON.parse(new TextDecoder().decode(reply.json));
    },
    subscribe: (channel, listener) => {
      // Drops the IPC event; the same function must go to on and off, or the listener would stay
      // registered.
      const hear = (_: unknown, value: unknown) => listener(value);
      ipcRenderer.on(channel, hear);
      return () => ipcRenderer.off(channel, hear);
    },
  }),
);

// What is spoken to the system, or picked from its panels, comes without keys.
addEventListener("beforeinput", () => ipcRenderer.send("written"), true);
