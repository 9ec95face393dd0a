import { connect } from "node:net";
import { addressesAt } from "./layout.ts";

/** All accounts of a computer share its ports: each of them begins to look at another place. */
const apart = 20;
const places = 50;

const taken = (address: string): Promise<boolean> =>
  new Promise((done) => {
    const { hostname, port } = new URL(address);
    const socket = connect(Number(port), hostname);
    socket.once("connect", () => {
      done(true);
      socket.destroy();
    });
    socket.once("error", () => done(false));
  });

/** Somebody listens where a gateway with this shift would. */
export async function isTaken(shift: number): Promise<boolean> {
  const { socket, control } = addressesAt(shift);
  return (await taken(socket)) || (await taken(control));
}

/** What this person's gateway adds to the usual ports, no less than `base`, so that nobody else's is in its way. */
export async function freeShift(base: number, uid: number): Promise<number> {
  const first = Math.max(0, uid - 501);
  for (let next = first; next < first + places; next++) {
    const shift = base + apart * (next % places);
    if (!(await isTaken(shift))) return shift;
  }
  throw new Error("这台 Mac 上没有空着的端口给本机网关用");
}
