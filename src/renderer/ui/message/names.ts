// What the name of a file tells.

const endingOf = (name: string): string => /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? "";

const types = new Map(
  Object.entries({
    svg: "image/svg+xml",
    bmp: "image/bmp",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    gif: "image/gif",
    webp: "image/webp",
    heic: "image/heic",
    mp4: "video/mp4",
    m4v: "video/mp4",
    mov: "video/quicktime",
    webm: "video/webm",
    ogv: "video/ogg",
    mp3: "audio/mpeg",
    m4a: "audio/mp4",
    aac: "audio/aac",
    wav: "audio/wav",
    ogg: "audio/ogg",
    oga: "audio/ogg",
    opus: "audio/ogg",
    flac: "audio/flac",
  }),
);

export const mimeOf = (name: string): string => types.get(endingOf(name)) ?? "image/png";

export const ends = (endings: string) => {
  const known = new Set(endings.split(" "));
  return (name: string): boolean => known.has(endingOf(name));
};

/** A file that a person sent counts as a picture. */
export const imageName = ends("png jpg jpeg gif webp heic heif bmp tif tiff");
/** The viewer shows the file, not the preview. */
export const pictureName = ends("png jpg jpeg gif webp bmp svg heic");
export const audioName = ends("mp3 m4a aac wav ogg oga opus flac");
/** References to media that came with a person's message. */
export const inboundImage = ends("png jpg jpeg gif webp heic");
export const inboundVideo = ends("mp4 m4v mov webm");

/** The preview shows the file itself, or hands it to the system's. */
export const previewable = ends(
  "txt md markdown json jsonl yaml yml toml ini log xml html htm css scss js jsx ts tsx mjs cjs py rb go rs java kt " +
    "swift c cc cpp h hpp cs php sh zsh sql env conf gitignore csv tsv png jpg jpeg gif webp bmp svg pdf doc docx " +
    "rtf odt xlsx xlsm ppt pptx key pages numbers xls odp ods mp4 mov m4a mp3 wav heic tif tiff zip",
);

export const kindOf = (name: string): string => {
  const ending = /\.([a-z\d]{1,6})$/i.exec(name)?.[1];
  return ending ? `${ending.toUpperCase()} 文件` : "文件";
};

const families: [test: (name: string) => boolean, color: string][] = [
  [ends("csv tsv xls xlsx numbers"), "#5BBD72"],
  [ends("pdf"), "#E5534B"],
  [ends("doc docx pages rtf"), "#4C8BF5"],
  [ends("ppt pptx key"), "#EE8A3C"],
  [ends("zip rar 7z tar gz"), "#B9A15B"],
  [ends("png jpg jpeg gif webp heic svg"), "#8B7CF0"],
];

export const isSheet = families[0]![0];

/** The colour of the file's family. */
export const bandOf = (name: string): string | undefined => families.find(([test]) => test(name))?.[1];

/** The name of a medium without what the gateway added to it. */
export const inboundName = (ref: string): string =>
  ref.slice(ref.lastIndexOf("/") + 1).replace(/---[\da-f-]{8,}(?=\.[^.]*$|$)/i, "");
