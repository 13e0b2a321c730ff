import type { ComponentChildren } from "preact";
import { useErrorBoundary } from "preact/hooks";

/** Draws one entry of a list. One that is malformed is left out and costs nobody the others. */
export function GuardedRow({ children }: { children: () => ComponentChildren }) {
  const [error] = useErrorBoundary((thrown) => console.error("[row]", thrown));
  return error ? null : <Row draw={children} />;
}

/** What it throws reaches the boundary around it. */
const Row = ({ draw }: { draw: () => ComponentChildren }) => <>{draw()}</>;
