#!/usr/bin/python3
"""regions.py COUNTRIES STATES OUT: the list of the region picker, from the ISO 3166 tables of the package iso-codes."""
import json
import pathlib
import re
import sys
import unicodedata

COUNTRY, STATE = 2, 3  # an entry's grade


def letters(name):
    """What a name is sorted by: Île-de-France stands under I, and Łódzkie under L."""
    plain = unicodedata.normalize("NFKD", name.upper()).translate(str.maketrans("ŁĐØĦƏÆÞ", "LDOHEAT"))
    return re.sub("[^A-Z ]", "", plain) or "#"


def country_name(country):
    name = country.get("common_name", country["name"])
    # The picker knows these two by this spelling.
    return name.replace(" ", "\u00a0") if country["alpha_2"] in ("GB", "US") else name


def state_name(state):
    """Without its other names, which stand in square brackets, and the marks of footnotes."""
    return re.sub(r"\s*\[.*\]|[*†]", "", state["name"]).strip()


def regions(countries, states):
    by_country = {}
    for state in states:
        if "parent" not in state:  # the largest divisions only: Scotland, not its councils
            by_country.setdefault(state["code"][:2], set()).add(state_name(state))

    entries = []

    def add(name, grade, parent, children):
        entries.append({"ID": len(entries) + 1, "parentID": parent, "grade": grade, "name": name,
                        "group": letters(name)[0], "childCount": children})
        return len(entries)

    for country in sorted(countries, key=lambda each: letters(country_name(each))):
        names = sorted(by_country.get(country["alpha_2"], ()), key=lambda name: (letters(name), name))
        parent = add(country_name(country), COUNTRY, 0, len(names))
        for name in names:
            add(name, STATE, parent, 0)
    # What is 0 need not be said.
    return [{key: value for key, value in entry.items() if value} for entry in entries]


if __name__ == "__main__":
    if len(sys.argv) != 4:
        sys.exit(__doc__)
    countries, states, out = map(pathlib.Path, sys.argv[1:])
    entries = regions(json.loads(countries.read_bytes())["3166-1"], json.loads(states.read_bytes())["3166-2"])
    out.write_text(json.dumps(entries, ensure_ascii=False, separators=(",", ":")), encoding="utf-8")
