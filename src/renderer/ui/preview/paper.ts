const style = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<base target="_blank">
<style>
html { background: white; color: #111 }
body { margin: 40px 56px; font: 15px/1.6 -apple-system, "PingFang SC", sans-serif; overflow-wrap: break-word }
img { max-width: 100% }
table { border-collapse: collapse }
td, th { border: 0.5px solid #ccc; padding: 4px 8px }
</style>`;

/**
 * A document as a page of paper, which loads nothing from outside and leads nowhere. That stands before all of its own
 * words, which could begin with a remark around whatever was put into them.
 */
export const paper = (html: string): string => style + html;
