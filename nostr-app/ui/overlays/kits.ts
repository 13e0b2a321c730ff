import type { AlertDialog, Dialog, DropdownMenu } from "radix-ui";
import { type Context, createContext, useContext } from "react";

// The kits' code comes late. What is open has it, and hands it on to all that stands inside.

export const AlertDialogKitContext = createContext<typeof AlertDialog | null>(null);
export const DialogKitContext = createContext<typeof Dialog | null>(null);
export const MenuKitContext = createContext<typeof DropdownMenu | null>(null);

export function useKit<Kit>(context: Context<Kit | null>): Kit {
  const kit = useContext(context);
  if (!kit) throw new Error("This stands only in what its kit has opened");
  return kit;
}
