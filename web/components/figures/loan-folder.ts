import { createHairlineFigure, type Mount } from "./figure";
import { mountHingedPanel, type Pose } from "./hinged-panel";
import {
  Cam,
  facing,
  fillet,
  fit,
  open,
  type Point,
  poly,
  prism,
  proj,
  rad,
  rings,
  seg,
  type World,
} from "./engine/iso";
import { mk, put, solid } from "./engine/stage";

/** Half the width and the height of the cover, where its fold lies, and its rest angle. */
const W = 56;
const H = 108;
const HINGE = 54;
const REST = 18;

const CORNERS: Point[] = [
  [-W, 0],
  [W, 0],
  [W, H],
  [-10, H],
  [-10, H + 9],
  [-40, H + 9],
  [-40, H],
  [-W, H],
];
/** The cover with its tab. */
const COVER = fillet(CORNERS, [3, 3, 5, 2, 3, 3, 2, 5], 8);
const [BACK, BACK_CREASE] = rings(-W, -HINGE, W, HINGE, 5, 1.3);

const pose: Pose = (u, v, angle) => [u, HINGE - v * Math.cos(angle), 2 + v * Math.sin(angle)];

function extremes(): World[] {
  const corners = [-HINGE, HINGE].flatMap((y): World[] => [
    [-W, y, 0],
    [W, y, 0],
  ]);
  return [...corners, ...[REST, 65].flatMap((angle) => COVER.map(([u, v]) => pose(u, v, rad(angle))))];
}

export const mountLoanFolder: Mount = (context, reach) => {
  const camera = Cam(45, 0.5, 1.8);
  fit(camera, extremes(), 200, 166);
  const project = proj(camera);
  const place = (u: number, v: number, angle: number, inset = 0) => {
    const [x, y, z] = pose(u, v, angle);
    return project(x, y, z - inset);
  };
  const points = (outline: readonly Point[], angle: number, inset = 0) =>
    outline.map(([u, v]) => place(u, v, angle, inset));

  const g = mk("g", {}, context.svg);
  const path = (classes: string, d = "") => mk("path", { class: classes, d }, g);
  put(solid(g), prism(project, facing(camera), BACK, BACK_CREASE, 0, 1.2));
  path("nf lo", seg(project(-49, 49, 1.2), project(49, 49, 1.2)));
  const thickness = path("lo");
  const cover = path("sil");
  const fold = path("nf lo");
  const accent = path("nf hi");

  let drawn = "";
  return mountHingedPanel(context, reach, {
    rest: REST,
    range: [35, 65],
    height: H,
    hold: { side: 64, from: -12, to: 126 },
    place,
    caption: (target) => `open ${Math.round((target / 90) * 100)}%`,
    draw: (angle, isHeld) => {
      const key = `${angle} ${isHeld}`;
      if (key === drawn) return;
      drawn = key;
      thickness.setAttribute("d", poly(points(COVER, angle, 1.2)));
      cover.setAttribute("d", poly(points(COVER, angle)));
      fold.setAttribute("d", seg(place(-50, 4, angle), place(50, 4, angle)));
      // The top of the tab at rest, the whole far edge while the cover is held.
      const far = COVER.filter(([, v]) => v >= (isHeld ? 107 : 116));
      accent.setAttribute("d", open(points(far, angle)));
    },
  });
};

export const LoanFolder = createHairlineFigure({
  name: "LoanFolder",
  id: "loan-folder",
  label: "Empty loan folder",
  mount: mountLoanFolder,
  range: [35, 50, 65],
});
