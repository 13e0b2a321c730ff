import type { VirtualEl } from "./virtualEl.ts";

/** Elements of the client's own, which it loads and draws by itself. */

const joinList = (list: readonly string[] | string | null | undefined): string =>
  Array.isArray(list) ? list.join(",") : String(list ?? "");

export class IconComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("plugin-icon");
  }

  /** The name of one of the client's icons. */
  setIcon(name: string): this {
    this.el.setAttr("icon", name);
    return this;
  }
}

/** A picture from somebody's repository. */
export class BlobImageComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("plugin-blob-image");
  }

  /** The repository that holds the picture. */
  setDid(did: string): this {
    this.el.setAttr("did", did);
    return this;
  }

  setCid(cid: string): this {
    this.el.setAttr("cid", cid);
    return this;
  }

  setAlt(text: string): this {
    this.el.setAttr("alt", text);
    return this;
  }

  /** The start of the address that the picture is loaded from. */
  setCdnPrefix(prefix: string): this {
    this.el.setAttr("cdn-prefix", prefix);
    return this;
  }
}

export class ProfilesListComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("plugin-profiles-list");
  }

  setDids(dids: readonly string[] | string | null): this {
    this.el.setAttr("dids", joinList(dids));
    return this;
  }

  setEmptyMessage(text: string): this {
    this.el.setAttr("empty-message", text);
    return this;
  }
}

export class PostsFeedComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("plugin-posts-feed");
  }

  setUris(uris: readonly string[] | string | null): this {
    this.el.setAttr("uris", joinList(uris));
    return this;
  }

  setEmptyMessage(text: string): this {
    this.el.setAttr("empty-message", text);
    return this;
  }
}
