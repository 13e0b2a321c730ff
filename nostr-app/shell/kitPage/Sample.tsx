import type { ReactNode } from "react";

/** One card of the page, with a few things of a kind in it. */
export function Sample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="kit-sample">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

export function Row({ children }: { children: ReactNode }) {
  return <div className="kit-row">{children}</div>;
}
