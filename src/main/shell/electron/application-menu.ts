import { type MenuItemConstructorOptions, app, Menu } from "electron";

/**
 * Replaces the platform's own menu, which would offer developer tools and reload the page by a shortcut. A menu is
 * still needed: without one the clipboard's shortcuts on a Mac, and those for zooming everywhere, don't work.
 */
export function setApplicationMenu(platform: NodeJS.Platform): void {
  const view: MenuItemConstructorOptions = {
    label: "View",
    submenu: [
      { role: "resetZoom" },
      { role: "zoomIn" },
      // The same shortcut without Shift.
      { role: "zoomIn", accelerator: "CommandOrControl+=", visible: false },
      { role: "zoomOut" },
      { type: "separator" },
      { role: "togglefullscreen" },
    ],
  };
  // Closing the window only hides it, and not every Linux desktop shows the icon whose menu can end the program.
  const file: MenuItemConstructorOptions = { role: "fileMenu" };
  const items: MenuItemConstructorOptions[] =
    platform === "darwin"
      ? [{ role: "appMenu" }, file, { role: "editMenu" }, view, { role: "windowMenu" }]
      : [file, view, { role: "help", submenu: [{ role: "about" }] }];
  // Linux fills in nothing by itself.
  app.setAboutPanelOptions({ applicationName: "Velto", applicationVersion: app.getVersion() });
  Menu.setApplicationMenu(Menu.buildFromTemplate(items));
}
