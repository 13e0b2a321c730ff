import { createContext } from "react";

export type DrawerDirection = "bottom" | "left" | "right";

export interface DrawerValue {
  direction: DrawerDirection;
  closeDrawer: () => void;
}

export const DrawerContext = createContext<DrawerValue>({ direction: "bottom", closeDrawer: () => {} });
