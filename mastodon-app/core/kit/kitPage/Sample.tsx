import type { ComponentChildren } from "preact";

export interface SampleProps {
  title: string;
  children: ComponentChildren;
  /** Takes the whole row. */
  isWide?: boolean;
}

/** One sheet of the page. Its children stand one under the other. */
export function Sample({ title, children, isWide }: SampleProps) {
  return (
    <section class={`kit-sample ${isWide ? "wide" : ""}`}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}
