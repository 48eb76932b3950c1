import { notYet, refuse, type Endpoint } from "../endpoint";

export const generateSequenceText: Endpoint<"generateSequenceText"> = () => refuse(501, notYet("Writing messages"));
