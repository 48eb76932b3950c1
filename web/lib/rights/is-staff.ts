/** Who works here now: nobody else is given loans or called in. */
export const isStaff = ({ isRemoved, role }: { isRemoved?: boolean; role: string }): boolean =>
  !isRemoved && role !== "borrower";
