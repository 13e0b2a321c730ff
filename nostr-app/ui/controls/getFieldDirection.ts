import type { ComponentProps } from "react";

/** An empty field begins where the interface does: for lack of letters `dir="auto"` means the left. */
export const getFieldDirection = ({
  dir,
  value,
}: Pick<ComponentProps<"input">, "dir" | "value">): string | undefined =>
  dir === "auto" && value === "" ? undefined : dir;
