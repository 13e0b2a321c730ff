import { createContext } from "react";

export type DrawerDirection = "bottom" | "left" | "right";

interface DrawerValue {
  direction: DrawerDirection;
  modal: boolean;
}

export const DrawerContext = createContext<DrawerValue>({ direction: "bottom", modal: true });
