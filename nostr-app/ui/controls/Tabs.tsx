import { Tabs as Kit } from "radix-ui";
import type { ComponentProps } from "react";
import { joinClasses } from "../joinClasses.ts";
import "./Tabs.css";

export const Tabs = Kit.Root;
export const TabsContent = Kit.Content;

export function TabsList({ className, ...props }: ComponentProps<typeof Kit.List>) {
  return <Kit.List className={joinClasses("tabs-list", className)} {...props} />;
}

export function TabsTrigger({ className, ...props }: ComponentProps<typeof Kit.Trigger>) {
  return <Kit.Trigger className={joinClasses("tabs-trigger", className)} {...props} />;
}
