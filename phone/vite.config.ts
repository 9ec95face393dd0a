import type { Plugin, Rule } from "postcss";

const light = /^(background|color|box-shadow|--ground|text-decoration)/;

/** What a finger has pressed must not stay lit as if a pointer rested on it. */
const hovers: Plugin = {
  postcssPlugin: "hovers",
  Once(root, { AtRule }) {
    const rules: Rule[] = [];
    root.walkRules(/:hover/, (rule) => {
      if (rule.every((part) => part.type === "decl" && light.test(part.prop))) rules.push(rule);
    });
    for (const rule of rules) {
      const [resting, others] = [true, false].map((hovered) =>
        rule.selectors.filter((selector) => selector.includes(":hover") === hovered),
      ) as [string[], string[]];
      const media = new AtRule({ name: "media", params: "(hover: hover)" });
      rule.after(media.append(rule.clone({ selectors: resting })));
      if (others.length > 0) rule.selectors = others;
      else rule.remove();
    }
  },
};

export default {
  // A cache of its own: the demo may run beside it, and would find its packages changed.
  cacheDir: "../.build/vite-phone",
  css: { postcss: { plugins: [hovers] } },
  base: "./",
  build: {
    outDir: "../.build/phone",
    emptyOutDir: true,
    target: "safari17",
    modulePreload: { polyfill: false },
    // What the first screen needs comes as two files, which are read side by side.
    rolldownOptions: {
      checks: { moduleLevelDirective: false },
      output: {
        codeSplitting: {
          groups: [
            { name: "packages", tags: ["$initial"], test: /node_modules/ },
            { name: "start", tags: ["$initial"] },
          ],
        },
      },
    },
  },
};
