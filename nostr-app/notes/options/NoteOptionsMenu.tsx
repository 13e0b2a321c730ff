/*
 * Shows the actions of a note as a dropdown menu, with submenus for entries that offer a choice.
 * The note's part wraps the trigger and works out the actions; the exported part turns any list of
 * actions into items and can stand in another menu.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Fragment, type ReactNode } from "react";
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubTrigger,
} from "../../ui/DropdownMenuItems.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSubContent,
  DropdownMenuTrigger,
} from "../../ui/menus/DropdownMenu.tsx";
import type { NoteAction, NoteActionDeps } from "./noteActions.ts";
import { useNoteMenuActions } from "./useNoteMenuActions.ts";

/**
 * Shared with the drawer, which lets NoteOptions put either in the same place.
 */
export interface NoteOptionsListProps {
  event: NostrEvent;
  /**
   * Taken from the dependencies of the actions, so that a new name for a dialog is added in one
   * place.
   */
  openDialog: NoteActionDeps["openDialog"];
}

/** The options on wide screens. */
export function NoteOptionsMenu({ children, ...props }: NoteOptionsListProps & { children: ReactNode }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>{children}</DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="note-options-list">
        <NoteMenuItems {...props} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Only an open menu works out what can be done. */
function NoteMenuItems({ event, openDialog }: NoteOptionsListProps) {
  return <ActionMenuItems actions={useNoteMenuActions(event, openDialog)} />;
}

/**
 * Labels serve as keys, so they have to differ within a list. An item that isn't destructive gets
 * undefined for its data attribute, as React would write false out as the text "false", and a
 * style that asks only whether the attribute exists would match it.
 */
export function ActionMenuItems({ actions }: { actions: NoteAction[] }) {
  // `subActions` decides, not `run`: where both are set, `run` is ignored. An empty array counts
  // as set too and gives a submenu without entries.
  return actions.map((action) => (
    <Fragment key={action.label}>
      {action.isFirst && <DropdownMenuSeparator />}
      {action.subActions ? (
        <SubMenu action={action} />
      ) : (
        <DropdownMenuItem onSelect={action.run} data-destructive={action.isDestructive || undefined}>
          <action.icon aria-hidden />
          {action.label}
        </DropdownMenuItem>
      )}
    </Fragment>
  ));
}

/**
 * The default only satisfies the type, as the caller has checked that there are sub-actions. A
 * separator needs an index above 0, so a group that begins with the first entry draws no line at
 * the top.
 */
function SubMenu({ action: { icon: Icon, label, subActions = [] } }: { action: NoteAction }) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <Icon aria-hidden />
        {label}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="note-options-list note-options-relays" showScrollButtons>
        {subActions.map((subAction, index) => (
          <Fragment key={subAction.key}>
            {subAction.isFirst && index > 0 && <DropdownMenuSeparator />}
            <DropdownMenuItem onSelect={subAction.run}>{subAction.label}</DropdownMenuItem>
          </Fragment>
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}
