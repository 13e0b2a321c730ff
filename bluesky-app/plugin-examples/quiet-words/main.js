/**
 * Hides posts whose text contains one of the user's words. The list is kept in lower case and
 * compared with the lowercased post text. A change in the settings replaces the list, saves it and
 * then has the feeds judged again.
 */
const { Plugin, PluginSettingTab, Setting } = require("@tavrel/tavrel-plugin");

class WordsTab extends PluginSettingTab {
  display() {
    new Setting(this.containerEl)
      .setName("Words")
      .setDesc("Separated by commas. Small and capital letters are the same.")
      .addText((text) => {
        text.setPlaceholder("election, football");
        text.setValue(this.plugin.words.join(", "));
        text.onChange((value) => this.plugin.setWords(value));
      });
  }
}

module.exports.default = class QuietWords extends Plugin {
  async onload() {
    this.words = (await this.loadData())?.words ?? [];
    this.addSettingTab(new WordsTab(this));
    this.addFeedFilter((_feedUri, feed) => this.judge(feed));
  }

  /** Only `false` counts: it hides the post. */
  judge(feed) {
    const isQuiet = ({ post }) => {
      const text = (post.record?.text ?? "").toLowerCase();
      // Matches parts of words too: "election" also hides a post with "selection".
      return this.words.some((word) => text.includes(word));
    };
    // Maps the address of each matching post to false; the others are left out and so stay
    // visible.
    return Object.fromEntries(feed.filter(isQuiet).map(({ post }) => [post.uri, false]));
  }

  async setWords(value) {
    // "Election, , football" becomes ["election", "football"]. Blank entries must go, because
    // every text includes the empty string and all posts would be hidden.
    this.words = value
      .toLowerCase()
      .split(",")
      .map((word) => word.trim())
      .filter(Boolean);
    await this.saveData({ words: this.words });
    await this.app.refreshFeedFilters();
  }
};
