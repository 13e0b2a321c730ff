import type { HTMLAttributes } from "preact";

declare module "preact" {
  namespace JSX {
    interface IntrinsicElements {
      "button-install": HTMLAttributes<HTMLElement>;
    }
  }
}
