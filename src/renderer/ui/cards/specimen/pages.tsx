import type { ReactNode } from "react";
import { PagesSection } from "../PagesSection.tsx";
import { usePages } from "../pages.ts";

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section style={{ width: 320 }}>
    <h3>{title}</h3>
    {children}
  </section>
);

/** A Bot's web pages, as its panel lists them. */
export const PagesOf = () => <PagesSection pages={usePages().pages ?? []} Section={Section} />;
