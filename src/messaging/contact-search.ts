/*
 * Builds two people searches that differ in their placeholder text; each hands `chosen` on, which
 * takes a user id.
 */
import { lpk } from "../app/lpk.ts";
import { PeopleSearch } from "../discussion/people-search.ts";

export const contactSearch = (chosen: (user: number) => void): PeopleSearch =>
  new PeopleSearch({ placeHolder: lpk("im.Search Contact"), chosen });

export const auditSearch = (chosen: (user: number) => void): PeopleSearch =>
  new PeopleSearch({ placeHolder: lpk("Search the User you want to Audit"), chosen });
