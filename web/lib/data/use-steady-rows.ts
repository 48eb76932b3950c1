import { useState } from "react";

function rememberRows<Row>() {
  let known: Row[] = [];
  return (rows: Row[]): Row[] => {
    const isSame = rows.length === known.length && rows.every((row, index) => row === known[index]);
    if (!isSame) known = rows;
    return known;
  };
}

/** The same array as long as its rows are the same: thousands of them are laid out again for another one. */
export function useSteadyRows<Row>(rows: Row[]): Row[] {
  // Not a state that is set: the whole screen would render twice for each new row.
  const [steady] = useState(rememberRows<Row>);
  return steady(rows);
}
