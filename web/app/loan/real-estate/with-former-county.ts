interface Place {
  city?: string | undefined;
  state?: string | undefined;
  zip?: string | undefined;
}
type Located = Place & { county?: string | undefined };

/** By property, where it was said to be before, the newest first. */
const left = new Map<string, Located[]>();

const isSame = (a: Place, b: Place) => a.city === b.city && a.state === b.state && a.zip === b.zip;

/** A county goes with its place. It comes back with it when another one was only a slip; without it a loan has no price. */
export function withFormerCounty<Moved extends Located>(
  { _id, city, county, state, zip }: Located & { _id: string },
  moved: Moved,
): Moved & { county?: string } {
  const place = { city, state, zip, ...moved };
  if (moved.county || isSame(place, { city, state, zip })) return moved;
  const known = left.get(_id) ?? [];
  if (county) left.set(_id, [{ city, county, state, zip }, ...known]);
  const former = known.find((one) => isSame(one, place))?.county;
  return former ? { ...moved, county: former } : moved;
}
