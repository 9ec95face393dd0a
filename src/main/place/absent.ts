import type { LocalGateway } from "../link/local.ts";

const missing = async () => {
  throw new Error("这台 Mac 上还没装好本机网关");
};

/** A computer on which no gateway is installed. */
export const absentGateway: LocalGateway = {
  socket: "ws://127.0.0.1:18800",
  http: "http://127.0.0.1:18800",
  state: "",
  token: missing,
  running: async () => false,
  control: missing,
  start: missing,
};
