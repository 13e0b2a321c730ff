import { theme } from "../theme.ts";

/** The stored colours apply even when the rest of the client fails to start. */
theme.apply();
