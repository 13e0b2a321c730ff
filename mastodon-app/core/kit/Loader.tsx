import type { HTMLAttributes } from "preact";
import { LongWait } from "./LongWait.tsx";
import "./Loader.css";

export interface LoaderProps extends HTMLAttributes<HTMLSpanElement> {
  /** Shows at once, where most appear only when a wait grows long. */
  abrupt?: boolean;
  /** It stands for one answer of a server, and says so when that is long in coming. */
  isAnswer?: boolean;
}

export function Loader({ abrupt, isAnswer, hidden, ...attributes }: LoaderProps) {
  const className = ["loader-container", abrupt && "abrupt", hidden && "hidden"].filter(Boolean).join(" ");
  return (
    <span {...attributes} class={className}>
      <span class="loader" />
      {isAnswer && <LongWait />}
    </span>
  );
}
