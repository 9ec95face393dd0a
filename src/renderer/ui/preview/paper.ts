const style = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<base target="_blank">
<style>
html { background: white; color: #111 }
body { margin: 40px 56px; font: 15px/1.6 -apple-system, "PingFang SC", sans-serif; overflow-wrap: break-word }
/* The Mac's converter writes points as pixels. */
body > * { font-size: 0.75em; zoom: calc(4 / 3) }
img { max-width: 100% }
/* It leaves pictures out, and their names with them say nothing. */
img:not([src^="data:"]) { font-size: 0 }
img:not([src^="data:"])::after { content: "图片在这里看不了，请用快速查看"; color: #6b6b68; font: 12px/1.6 sans-serif }
table { border-collapse: collapse }
td, th { border: 0.5px solid #ccc; padding: 4px 8px }
</style>`;

/**
 * A document as a page of paper, which loads nothing from outside and leads nowhere. That stands before all of its own
 * words, which could begin with a remark around whatever was put into them.
 */
export const paper = (html: string): string => style + html;
