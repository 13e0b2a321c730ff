/**
 * Keeps private notes on people, written from the profile menu, listed on a page and shown in
 * short beside names. Notes and the badge setting live on the plugin object itself, filled from
 * the stored data at load. Every edit goes through `change`, which updates this object and then
 * the store; only after that are the page and badges drawn again.
 */
const { Modal, Notice, Plugin, PluginSettingTab, Setting, VirtualEl } = require("@tavrel/tavrel-plugin");

class NoteModal extends Modal {
  constructor(plugin, profile) {
    super();
    this.titleEl.setText(`Note on @${profile.handle}`);
    const note = plugin.notes[profile.did]?.text ?? "";
    new Setting(this.contentEl).setName("Note").addTextArea((area) => {
      area.setValue(note);
      // Runs with the whole text at each change of the field, so there is no separate step for
      // saving.
      area.onChange((text) => plugin.setNote(profile, text));
    });
  }
}

class NotebookTab extends PluginSettingTab {
  display() {
    new Setting(this.containerEl)
      .setName("Show beside names")
      .setDesc("The first words of a note stand after the person's name.")
      .addToggle((toggle) => {
        toggle.setValue(this.plugin.showsBadges);
        toggle.onChange((showsBadges) => this.plugin.setShowsBadges(showsBadges));
      });
  }
}

/**
 * Fills in what the stored data lacks, and gives a full set of defaults when nothing is stored,
 * since spreading null adds nothing. The `notes` object is new on each call, so no two results
 * share the default one.
 */
const readData = (stored) => ({ notes: {}, showsBadges: true, ...stored });

module.exports.default = class Notebook extends Plugin {
  /**
   * The tail of the queue of saves; it starts resolved so that the first change can run at once.
   */
  lastChange = Promise.resolve();

  async onload() {
    Object.assign(this, readData(await this.loadData()));
    this.addSidebarItem("edit-pen-2-line", "Notebook", () => this.openPage("notes"));
    this.addSettingTab(new NotebookTab(this));
    this.registerPage({ id: "notes", title: "Notebook", display: () => this.drawPage() });
    // The answer depends on the person alone, so one answer serves every post of theirs.
    this.registerSlot("author-badges", ({ did }) => this.drawBadge(did), { cacheKey: ["did"] });
    this.app.on("profile-context-menu", (menu, profile) => {
      menu.addItem((item) => {
        item.setTitle("Write a note");
        item.setIcon("edit-pen-2-line");
        item.onClick(() => new NoteModal(this, profile).open());
      });
    });
  }

  drawPage() {
    const page = new VirtualEl("div");
    const notes = Object.values(this.notes);
    if (notes.length === 0) {
      page.createEl("p", { text: "No notes yet. Open somebody's profile menu to write one." });
    }
    for (const { handle, text } of notes) {
      const note = page.createEl("p");
      note.createEl("strong", { text: `@${handle}` });
      note.createEl("br");
      note.appendText(text);
    }
    return page;
  }

  drawBadge(did) {
    const text = this.notes[did]?.text;
    // Null means no badge: there is no note, or badges are switched off.
    if (!text || !this.showsBadges) return null;
    // The badge holds the first 16 characters, while the title attribute carries the whole note.
    return new VirtualEl("span").setAttr("title", text).setText(`✎ ${text.slice(0, 16)}`);
  }

  async setNote({ did, handle }, text) {
    await this.change(({ notes }) => {
      // Emptying the field deletes the note, so the page lists no blank entries. The handle is
      // stored beside the text because the page draws from the notes alone.
      if (text) notes[did] = { handle, text };
      else delete notes[did];
    });
    // Only this person's badge is out of date, so the slot is refreshed for that `did` and not for
    // everybody.
    await Promise.all([this.refreshPage("notes"), this.refreshSlot("author-badges", { keys: [{ did }] })]);
  }

  async setShowsBadges(showsBadges) {
    await this.change((data) => {
      data.showsBadges = showsBadges;
    });
    // Without keys, because the setting affects every badge.
    await this.refreshSlot("author-badges");
  }

  /** Other tabs and devices write here too, so one change after another is made to what is stored by then. */
  change(makeChange) {
    // The change is made here at once and again below on freshly loaded data, so `makeChange` must
    // give the same result when it runs twice and may touch only `notes` and `showsBadges`.
    makeChange(this);
    // Each save starts after the one before has ended, so two quick edits can't both load the same
    // old data and lose one of them. Failures are caught inside the step, which keeps the queue
    // running for later changes.
    this.lastChange = this.lastChange.then(async () => {
      try {
        const data = readData(await this.loadData());
        makeChange(data);
        await this.saveData(data);
        // Also brings in what other tabs or devices have stored meanwhile.
        Object.assign(this, data);
      } catch {
        new Notice(
          "Your notebook could not be saved. What you changed is gone when you leave this page.",
          8000,
        );
      }
    });
    return this.lastChange;
  }
};
