/**
 * Shows tomorrow's weather for a chosen town on a page of its own. The town is read from local
 * data at load, before the settings tab, sidebar item and page that use it are registered.
 * Choosing another town in the settings stores it and has the page drawn again, which sends a new
 * request.
 */
const { fetch, Plugin, PluginSettingTab, Setting, VirtualEl } = require("@tavrel/tavrel-plugin");

/**
 * Latitude, then longitude, in degrees; the query takes them apart in that order. The keys are
 * both the labels in the dropdown and the values stored.
 */
const TOWNS = {
  Lisbon: [38.72, -9.14],
  Kraków: [50.06, 19.94],
  Uppsala: [59.86, 17.64],
};

class TownTab extends PluginSettingTab {
  display() {
    new Setting(this.containerEl).setName("Town").addDropdown((dropdown) => {
      for (const town of Object.keys(TOWNS)) dropdown.addOption(town, town);
      dropdown.setValue(this.plugin.town);
      dropdown.onChange((town) => this.plugin.setTown(town));
    });
  }
}

module.exports.default = class Forecast extends Plugin {
  async onload() {
    this.town = (await this.loadLocalData())?.town ?? "Lisbon";
    this.addSettingTab(new TownTab(this));
    this.addSidebarItem("globe-earth-line", "Forecast", () => this.openPage("tomorrow"));
    this.registerPage({ id: "tomorrow", title: "Tomorrow", display: () => this.drawPage() });
  }

  async drawPage() {
    const page = new VirtualEl("div");
    page.createEl("h2", { text: this.town });
    page.createEl("p", { text: await this.describeTomorrow() });
    return page;
  }

  /** The manifest names the one host that may be asked. */
  async describeTomorrow() {
    const [latitude, longitude] = TOWNS[this.town];
    const query = `latitude=${latitude}&longitude=${longitude}&daily=temperature_2m_max,precipitation_probability_max&forecast_days=2`;
    const response = await fetch(`https://api.open-meteo.com/v1/forecast?${query}`);
    if (!response.ok) return "The weather service is not answering. Try again later.";
    const { daily } = await response.json();
    // `forecast_days=2` gives arrays with today at index 0 and tomorrow at index 1.
    return `Up to ${daily.temperature_2m_max[1]} °C, rain ${daily.precipitation_probability_max[1]} %`;
  }

  async setTown(town) {
    this.town = town;
    await this.saveLocalData({ town });
    await this.refreshPage("tomorrow");
  }
};
