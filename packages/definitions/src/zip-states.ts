import { zipCode5 } from "@velto/utils/zip-code";
import type { StateCode } from "./us-states";

/** By the first three digits. Territories and the forces abroad have codes of their own. */
const AREAS: Record<StateCode, string> = {
  ak: "995-999",
  al: "350-369",
  ar: "716-729",
  az: "850-865",
  ca: "900-961",
  co: "800-816",
  ct: "060-069",
  dc: "200 202-205 569",
  de: "197-199",
  fl: "320-339 341-349",
  ga: "300-319 398-399",
  hi: "967-968",
  ia: "500-528",
  id: "832-838",
  il: "600-629",
  in: "460-479",
  ks: "660-679",
  ky: "400-427",
  la: "700-714",
  ma: "010-027 055",
  md: "206-219",
  me: "039-049",
  mi: "480-499",
  mn: "550-567",
  mo: "630-658",
  ms: "386-397",
  mt: "590-599",
  nc: "270-289",
  nd: "580-588",
  ne: "680-693",
  nh: "030-038",
  nj: "070-089",
  nm: "870-884",
  nv: "889-898",
  ny: "005 100-149",
  oh: "430-459",
  ok: "730-731 734-749",
  or: "970-979",
  pa: "150-196",
  ri: "028-029",
  sc: "290-299",
  sd: "570-577",
  tn: "370-385",
  tx: "733 750-799 885",
  ut: "840-847",
  va: "201 220-246",
  vt: "050-054 056-059",
  wa: "980-994",
  wi: "530-549",
  wv: "247-268",
  wy: "820-831",
};

const RANGES = Object.entries(AREAS).flatMap(([state, areas]) =>
  areas.split(" ").map((area) => {
    const [first = "", last = first] = area.split("-");
    return { state: state as StateCode, first, last };
  }),
);

/** Places that get their letters from across the border. */
const BORDER: Readonly<Record<string, StateCode>> = { "06390": "ny", "73960": "tx", "83414": "wy" };

/** The state of a whole ZIP code; nothing while it is typed, or outside of the fifty. */
export function stateOfZip(text: string | undefined): StateCode | undefined {
  const zip = zipCode5(text ?? "");
  const area = zip.slice(0, 3);
  return BORDER[zip] ?? RANGES.find(({ first, last }) => area >= first && area <= last)?.state;
}
