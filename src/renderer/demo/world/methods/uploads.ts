/*
 * Takes a file in base64 pieces and keeps it whole at the end. Starting gives out the id that the
 * other two calls need, and finishing joins the pieces and makes the id void.
 */
import { worded } from "../../../../shared/read.ts";
import { fromBase64 } from "../../../app/model/attachments.ts";
import { keepFile } from "../media.ts";
import type { Methods, Realm } from "../realm.ts";

const chunkBytes = 1024 * 1024;

/** Files that are too large to travel inside a message. */
export function uploadMethods(realm: Realm): Methods {
  const open = new Map<unknown, { name: string; type: string; chunks: Uint8Array[] }>();
  const find = (id: unknown) => {
    const upload = open.get(id);
    if (!upload) throw new Error("upload not found");
    return upload;
  };
  return {
    "halvex.upload.start"({ name, mimeType }) {
      const id = realm.uuid();
      open.set(id, { name: worded(name), type: worded(mimeType), chunks: [] });
      return { id, chunkBytes };
    },

    "halvex.upload.chunk"({ id, index, data }) {
      // Placed by index, so pieces may come in any order, and one sent again replaces the earlier.
      find(id).chunks[Number(index)] = fromBase64(worded(data));
      return {};
    },

    "halvex.upload.finish"({ id }) {
      const { name, type, chunks } = find(id);
      open.delete(id);
      // A typed array cannot grow, so the lengths are summed first.
      const bytes = new Uint8Array(chunks.reduce((sum, { length }) => sum + length, 0));
      let at = 0;
      for (const chunk of chunks) {
        bytes.set(chunk, at);
        at += chunk.length;
      }
      return { ref: keepFile(realm, name, { type, bytes }) };
    },
  };
}
