import type { IdentityResolver } from "../atproto.ts";
import type { AuthSession } from "../auth.ts";
import type { Constellation } from "../constellation.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { HiddenFeedItemsStore } from "../dataLayer/hiddenFeedItemsStore.ts";
import type { PreferencesProvider } from "../dataLayer/preferencesProvider.ts";
import type { NodeToken, RichTextToken } from "../richTextHelpers.ts";
import type { Router } from "../router.ts";
import { ReactiveStore, Signal, SignalMap, SignalSet } from "../signals.ts";
import type {
  PluginMenuItem,
  PostMenuContext,
  ProfilePlugins,
  RichTextContext,
  SlotRegistration,
  SlotRenderRoot,
} from "../templates/collaborators.ts";
import type { PluginRenderContext } from "../viewContext.ts";
import type { InstalledPlugin, PostView, Profile } from "../wire.ts";

export interface ComposerStart {
  kind: "post" | "reply" | "quote";
  replyTo: PostView | null;
  replyRoot: PostView | null;
  quotedPost: PostView | null;
}
export interface ComposerText {
  text: string;
  cursor: number | null;
}

/** The client's one door to plugins. */
export class PluginService extends ReactiveStore implements ProfilePlugins {
  readonly $slots = new SignalMap<string, readonly SlotRegistration[]>();
  readonly $richTextTransformsVersion = new Signal.State(0);
  readonly $initialLoadComplete = new Signal.State(false);
  isPreviewMode = false;
  renderContext: PluginRenderContext | null = null;
  readonly #sidebarItems = new SignalSet<PluginMenuItem>();

  constructor(
    _preferencesProvider: PreferencesProvider,
    _session: AuthSession | null,
    _dataLayer: DataLayer,
    _hiddenFeedItemsStore: HiddenFeedItemsStore,
    _router: Router,
    _constellation: Constellation,
    _identityResolver: IdentityResolver,
  ) {
    super("pluginService");
  }

  setRenderContext(context: PluginRenderContext): void {
    this.renderContext = context;
  }

  async loadEnabledPlugins(): Promise<void> {
    this.$initialLoadComplete.set(true);
  }

  getSidebarItems(): PluginMenuItem[] {
    return [...this.#sidebarItems];
  }

  getPreviewPlugins(): InstalledPlugin[] {
    return [];
  }

  async getPostContextMenuItems(_post: PostView, _meta?: PostMenuContext): Promise<PluginMenuItem[]> {
    return [];
  }

  async getProfileContextMenuItems(_profile: Profile): Promise<PluginMenuItem[]> {
    return [];
  }

  async getPostComposerInit(_start: ComposerStart): Promise<ComposerText | null> {
    return null;
  }

  getClaimedFacetTypes(): ReadonlySet<string> {
    return new Set();
  }

  async transformRichTextTokens(
    _tokens: readonly RichTextToken[],
    _context: RichTextContext,
  ): Promise<RichTextToken[] | null> {
    return null;
  }

  renderRichTextNodeToken(_token: NodeToken, _host: Element): Node | null {
    return null;
  }

  getSlotRegistrations(name: string): SlotRegistration[] {
    return [...(this.$slots.get(name) ?? [])];
  }

  getRenderer(_pluginId: string): { createRoot(): SlotRenderRoot } | null {
    return null;
  }
}
