/*
 * Draws a desk calendar in lines, with a front page that swings out from its binding. Points of a
 * page go through the pose, which turns them about the binding, and then through the camera to the
 * screen. Base, board, back page and binding rings are drawn once at mounting; after that the
 * hinged panel calls for a new drawing of the front page at each angle.
 */
import { createHairlineFigure, type Mount } from "./figure";
import { mountHingedPanel, type Pose } from "./hinged-panel";
import { Cam, facing, fit, open, poly, prism, proj, rad, type Ring, rings, rrect, seg, type World } from "./engine/iso";
import { mk, put, solid } from "./engine/stage";

/** Half the width and the height of a page, the height of the binding above the base, the front page's rest angle. */
const W = 56;
const H = 90;
const TOP = 94;
const REST = 24;
const BACK_PAGE = 19;

const PAGE = rrect(-W, 0, W, H, 4, 8);
/**
 * Sits in the third column of the second week, between u -18.9 and -6.3 and v 40.5 and 53; it has
 * to move along if the grid changes.
 */
const DATE = rrect(-17.5, 42, -7, 52.5, 1.5, 5);
const GRID = rrect(-44, 28, 44, 78, 2, 5);
const BOARD = rrect(-W, 2, W, TOP, 3, 8);
const [BASE, BASE_CREASE] = rings(-59, -32, 59, 36, 4, 1.2);

/**
 * Here v runs down the page from the binding, and the angle is in radians from hanging straight
 * down. At 24 degrees the lower edge, v = 90, comes to y = 38.6 and z = 11.8.
 */
const pose: Pose = (u, v, angle) => [u, 2 + v * Math.sin(angle), TOP - v * Math.cos(angle)];

/** The picture's extremes, each also with x and y exchanged: that mirrors it, so its middle stands in the centre. */
function extremes(): World[] {
  const corners = [-59, 59].flatMap((x): World[] => [
    [x, -32, 0],
    [x, 36, 0],
  ]);
  // Both ends of the swing count, so that the page stays in the picture when fully turned.
  const pages = [REST, 68].flatMap((angle) => PAGE.map(({ u, v }) => pose(u, v, rad(angle))));
  const points: World[] = [...corners, [-W, 0, 102], [W, 0, 102], ...pages];
  return [...points, ...points.map(([x, y, z]): World => [y, x, z])];
}

/**
 * Half an ellipse over the binding, from y = -5 over a top at z = 101 to y = 7.
 */
function bindingRing(u: number): World[] {
  return Array.from({ length: 25 }, (_, i) => {
    const t = (Math.PI * i) / 24;
    return [u, 1 - 6 * Math.cos(t), 89 + 12 * Math.sin(t)];
  });
}

export const mountDeskCalendar: Mount = (context, reach) => {
  // The exchange of x and y in the extremes mirrors the picture only at 45 degrees, where the
  // screen's x follows x - y.
  const camera = Cam(45, 0.5, 1.8);
  fit(camera, extremes(), 200, 166);
  const project = proj(camera);
  const place = (u: number, v: number, angle: number, inset = 0) => {
    const [x, y, z] = pose(u, v, angle);
    return project(x, y - inset, z);
  };
  const outline = (ring: Ring, angle: number, inset = 0) => poly(ring.map(({ u, v }) => place(u, v, angle, inset)));
  const line = (from: [number, number], to: [number, number], angle: number, inset = 0) =>
    seg(place(...from, angle, inset), place(...to, angle, inset));
  /** A month of four weeks. */
  const grid = (angle: number, inset = 0) => {
    const columns = [1, 2, 3, 4, 5, 6].map((c) => -44 + (c * 88) / 7);
    const rows = [1, 2, 3].map((r) => 28 + r * 12.5);
    return [
      outline(GRID, angle, inset),
      ...columns.map((u) => line([u, 28], [u, 78], angle, inset)),
      ...rows.map((v) => line([-44, v], [44, v], angle, inset)),
    ].join("");
  };

  const g = mk("g", {}, context.svg);
  const path = (classes: string, d = "") => mk("path", { class: classes, d }, g);
  put(solid(g), prism(project, facing(camera), BASE, BASE_CREASE, 0, 1.4));
  // For the board v is a height: it leans from y = -30 at the foot to 0 at the top.
  path("sil", poly(BOARD.map(({ u, v }) => project(u, -30 + (v * 30) / TOP, v))));
  path("sil", outline(PAGE, rad(BACK_PAGE), 1));
  path("nf lo", grid(rad(BACK_PAGE), 1));
  // Created before the page, whose fill then covers all but the edge that the inset leaves
  // showing.
  const thickness = path("lo");
  const page = path("sil");
  const header = path("nf lo");
  const month = path("nf lo");
  const date = path("nf hi");
  for (const u of [-33, 33]) path("nf sil", open(bindingRing(u).map((point) => project(...point))));

  let drawn: number | undefined;
  return mountHingedPanel(context, reach, {
    rest: REST,
    range: [40, 68],
    height: H,
    hold: { side: 62, from: -8, to: 98 },
    place,
    // The target is in degrees: 24 gives 0%, 54 gives 68% and 68 gives 100%. The angle passed to
    // the drawing is in radians.
    caption: (target) => `turn ${Math.round(((target - REST) / 44) * 100)}%`,
    draw: (angle) => {
      if (angle === drawn) return;
      drawn = angle;
      thickness.setAttribute("d", outline(PAGE, angle, 1.2));
      page.setAttribute("d", outline(PAGE, angle));
      header.setAttribute("d", line([-44, 20], [44, 20], angle));
      month.setAttribute("d", grid(angle));
      date.setAttribute("d", outline(DATE, angle));
    },
  });
};

export const DeskCalendar = createHairlineFigure({
  name: "DeskCalendar",
  id: "desk-calendar",
  label: "Empty meetings calendar",
  mount: mountDeskCalendar,
  range: [40, 54, 68],
});
