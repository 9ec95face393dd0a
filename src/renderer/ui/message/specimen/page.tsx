import "../../kit/tokens.css";
import "../../kit/base.css";
import { createRoot } from "react-dom/client";
import { createStore, setStore } from "../../../app/store/store.ts";
import { demoHost } from "../../../demo/host.ts";
import { Markdown } from "../Markdown.tsx";
import styles from "./page.module.css";
import { texts } from "./texts.ts";

const query = new URLSearchParams(location.search);
document.documentElement.dataset.theme = query.get("theme") ?? "system";
setStore(createStore({ host: demoHost("chat") }));

createRoot(document.getElementById("root")!).render(
  <main className={styles.page}>
    {Object.entries(texts).map(([name, text]) => (
      <section key={name}>
        <h2>{name}</h2>
        <div
          style={{
            background: "var(--bubble)",
            borderRadius: 14,
            padding: "10px 14px",
            maxWidth: 640,
            whiteSpace: "pre-line",
          }}
        >
          <Markdown text={text} />
        </div>
      </section>
    ))}
  </main>,
);
