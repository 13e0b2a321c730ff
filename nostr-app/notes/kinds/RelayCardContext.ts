import { type ComponentType, createContext } from "react";
import type { RelayInfoRecord } from "../../services/database/records.ts";

/** What draws a relay in short. It can save the relay too, which this layer can't, so it is handed in. */
export const RelayCardContext = createContext<ComponentType<{ relayInfo: RelayInfoRecord }> | null>(null);
