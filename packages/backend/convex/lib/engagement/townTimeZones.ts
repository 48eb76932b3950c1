import { countyOfZip } from "@velto/compliance/loan-limits/county-of-zip";
import { countyAlias } from "@velto/compliance/loan-limits/counties";
import { mainTimeZoneOf, timeZonesOf } from "@velto/definitions/time-zones";

/**
 * In states with two time zones, the counties that don't have the main one (49 CFR part 71, as of 2025). Those with a "?"
 * have both.
 */
const APART: Record<string, string | undefined> = {
  ak: "ALEUTIANS WEST?",
  az: "APACHE?,COCONINO?,NAVAJO?",
  fl: "BAY,CALHOUN,ESCAMBIA,GULF?,HOLMES,JACKSON,OKALOOSA,SANTA ROSA,WALTON,WASHINGTON",
  id: "BENEWAH,BONNER,BOUNDARY,CLEARWATER,IDAHO?,KOOTENAI,LATAH,LEWIS,NEZ PERCE,SHOSHONE",
  in: "GIBSON,JASPER,LAKE,LAPORTE,NEWTON,PERRY,PORTER,POSEY,SPENCER,STARKE,VANDERBURGH,WARRICK",
  ks: "GREELEY,HAMILTON,SHERMAN,WALLACE",
  ky:
    "ADAIR,ALLEN,BALLARD,BARREN,BRECKINRIDGE,BUTLER,CALDWELL,CALLOWAY,CARLISLE,CHRISTIAN,CLINTON,CRITTENDEN," +
    "CUMBERLAND,DAVIESS,EDMONSON,FULTON,GRAVES,GRAYSON,GREEN,HANCOCK,HART,HENDERSON,HICKMAN,HOPKINS,LIVINGSTON,LOGAN," +
    "LYON,MARSHALL,MCCRACKEN,MCLEAN,METCALFE,MONROE,MUHLENBERG,OHIO,RUSSELL,SIMPSON,TODD,TRIGG,UNION,WARREN,WEBSTER",
  mi: "DICKINSON,GOGEBIC,IRON,MENOMINEE",
  nd: "ADAMS,BILLINGS,BOWMAN,DUNN?,GOLDEN VALLEY,GRANT,HETTINGER,MCKENZIE?,SIOUX?,SLOPE,STARK",
  ne:
    "ARTHUR,BANNER,BOX BUTTE,CHASE,CHERRY?,CHEYENNE,DAWES,DEUEL,DUNDY,GARDEN,GRANT,HOOKER,KEITH,KIMBALL,MORRILL," +
    "PERKINS,SCOTTS BLUFF,SHERIDAN,SIOUX",
  nv: "ELKO?",
  or: "MALHEUR",
  sd:
    "BENNETT,BUTTE,CORSON,CUSTER,DEWEY,FALL RIVER,HAAKON,HARDING,JACKSON,LAWRENCE,MEADE,OGLALA LAKOTA,PENNINGTON," +
    "PERKINS,STANLEY?,ZIEBACH",
  tn:
    "ANDERSON,BLOUNT,BRADLEY,CAMPBELL,CARTER,CLAIBORNE,COCKE,GRAINGER,GREENE,HAMBLEN,HAMILTON,HANCOCK,HAWKINS," +
    "JEFFERSON,JOHNSON,KNOX,LOUDON,MCMINN,MEIGS,MONROE,MORGAN,POLK,RHEA,ROANE,SCOTT,SEVIER,SULLIVAN,UNICOI,UNION," +
    "WASHINGTON",
  tx: "CULBERSON?,EL PASO,HUDSPETH",
};

/** The time zone of a town by its ZIP code; both of its state where that doesn't tell. */
export function timeZonesOfTown(state: string, zip = ""): readonly string[] {
  const zones = timeZonesOf(state);
  const apart = APART[state.toLowerCase()]?.split(",");
  const county = apart && countyAlias(countyOfZip({ state, zip }) ?? "");
  if (!county || apart.includes(`${county}?`)) return zones;
  const main = mainTimeZoneOf(state);
  return apart.includes(county) ? zones.filter((zone) => zone !== main) : [main];
}
