import { createContext, useContext } from "react";

interface HideIndirectNotifications {
  /** Leaves out what only happened around the user: answers to others, reactions to others' notes. */
  hideIndirect: boolean;
  updateHideIndirect: (hideIndirect: boolean) => void;
}

export const HideIndirectNotificationsContext = createContext<HideIndirectNotifications>({
  hideIndirect: false,
  updateHideIndirect: () => {},
});

export const useHideIndirectNotifications = () => useContext(HideIndirectNotificationsContext);
