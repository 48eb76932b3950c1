import { notYet, refuse, type Endpoint } from "../endpoint";

export const parseLoanCondition: Endpoint<"parseLoanCondition"> = () => refuse(501, notYet("Reading conditions"));
