const piece = 2 ** 14;

/** Unpacks what an archive has deflated, a little at a time: whoever has enough of it stops there. */
export async function* inflate(packed: Uint8Array): AsyncGenerator<Uint8Array> {
  let at = 0;
  const pieces = new ReadableStream<BufferSource>({
    pull(stream) {
      if (at >= packed.length) stream.close();
      else stream.enqueue(packed.slice(at, at + piece));
      at += piece;
    },
  });
  const reader = pieces.pipeThrough(new DecompressionStream("deflate-raw")).getReader();
  try {
    for (let next = await reader.read(); next.value; next = await reader.read()) yield next.value;
  } finally {
    reader.cancel().catch(() => {});
  }
}
