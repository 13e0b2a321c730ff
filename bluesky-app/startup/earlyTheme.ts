import { theme } from "../core/page/theme.ts";

/** The stored colours apply even when the rest of the client fails to start. */
theme.apply();

// The page itself follows the device from day to night; the bars around it have to be told.
matchMedia("(prefers-color-scheme: dark)").addEventListener("change", () => theme.apply());
