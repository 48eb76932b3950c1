/**
 * Which of the drawn lines tells how far a changed list has moved: the first one in view that still stands among its
 * neighbours. A line that went elsewhere, as a loan does that was just worked on, must not take the view with it.
 *
 * `places` holds, from top to bottom, the new place of each line that was drawn; nothing for one that is gone.
 */
export function steadyLine(places: readonly (number | undefined)[], firstInView: number): number | undefined {
  // The longest run in which the places still rise, by the run that ends at each line.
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
