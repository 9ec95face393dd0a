import { type DragEvent, useState } from "react";

/** For an entry on which files are dropped; `over` as long as they hang above it. */
export function useFileDrop(onFiles: (files: File[]) => void) {
  const [over, setOver] = useState(false);
  const forFiles = (take: (files: DataTransfer) => void) => (event: DragEvent) => {
    if (!event.dataTransfer.types.includes("Files")) return;
    event.preventDefault();
    take(event.dataTransfer);
  };
  const drop = {
    onDragEnter: forFiles(() => setOver(true)),
    onDragOver: forFiles((transfer) => {
      transfer.dropEffect = "copy";
    }),
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop: forFiles(({ files }) => {
      setOver(false);
      if (files.length > 0) onFiles([...files]);
    }),
  };
  return { over, drop };
}
