const { Modal, Plugin, PluginSettingTab, Setting, VirtualEl } = require("@tavrel/tavrel-plugin");

class NoteModal extends Modal {
  constructor(plugin, profile) {
    super();
    this.titleEl.setText(`Note on @${profile.handle}`);
    const note = plugin.notes[profile.did]?.text ?? "";
    new Setting(this.contentEl).setName("Note").addTextArea((area) => {
      area.setValue(note);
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

module.exports.default = class Notebook extends Plugin {
  async onload() {
    const { notes = {}, showsBadges = true } = (await this.loadData()) ?? {};
    this.notes = notes;
    this.showsBadges = showsBadges;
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
    if (!text || !this.showsBadges) return null;
    return new VirtualEl("span").setAttr("title", text).setText(`✎ ${text.slice(0, 16)}`);
  }

  async setNote({ did, handle }, text) {
    if (text) this.notes[did] = { handle, text };
    else delete this.notes[did];
    await this.save();
    await Promise.all([this.refreshPage("notes"), this.refreshSlot("author-badges", { keys: [{ did }] })]);
  }

  async setShowsBadges(showsBadges) {
    this.showsBadges = showsBadges;
    await this.save();
    await this.refreshSlot("author-badges");
  }

  save() {
    return this.saveData({ notes: this.notes, showsBadges: this.showsBadges });
  }
};
