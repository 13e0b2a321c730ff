import { cdp } from "vitest/browser";
import { moveMouseOn } from "./moveMouseOn.ts";

// Files share a browser, and its mouse lies where the last one has left it. What appears below it would look pointed at.
const devTools = cdp() as { send(method: string, parameters: object): Promise<unknown> };
await devTools.send("Input.dispatchMouseEvent", { type: "mouseMoved", x: -1, y: -1 });
moveMouseOn();
