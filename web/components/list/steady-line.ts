/**
 * Chooses the rendered line that tells how far a changed list has moved: the first visible one that still has its
 * neighbours. A line that moved elsewhere, such as a loan that was just edited, must not scroll the list with it.
 * `places` holds the new index of each rendered line, from top to bottom; undefined for removed lines.
 */
export function steadyLine(places: readonly (number | undefined)[], firstInView: number): number | undefined {
  // The longest increasing run of places that ends at each line.
  const lengths: number[] = [];
  const before: (number | undefined)[] = [];
  let last: number | undefined;
  places.forEach((place, index) => {
    if (place === undefined) return;
    let previous: number | undefined;
    for (let other = 0; other < index; other++)
      if (places[other]! < place && (previous === undefined || lengths[other]! >= lengths[previous]!)) previous = other;
    before[index] = previous;
    lengths[index] = (previous === undefined ? 0 : lengths[previous]!) + 1;
    if (last === undefined || lengths[index] >= lengths[last]!) last = index;
  });
  let steady: number | undefined;
  for (let index = last; index !== undefined && index >= firstInView; index = before[index]) steady = index;
  return steady;
}
