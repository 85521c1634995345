#!/usr/bin/env python3
"""Writes src/core/UnicodeTables.inc: the character classes and the case map that core/Utf.cpp looks up.

    tools/unicode_tables.py > src/core/UnicodeTables.inc
"""
import sys
import unicodedata

HIGHEST = 0x110000


def ranges(belongs):
    start = None
    for code in range(HIGHEST + 1):
        inside = code < HIGHEST and belongs(chr(code))
        if inside and start is None:
            start = code
        elif not inside and start is not None:
            yield start, code - 1
            start = None


def lower(c):
    return c.lower() if len(c.lower()) == 1 else c


def upper(c):
    # Where the full form takes several characters, the title form is the one-to-one partner, if there is one.
    return next((form for form in (c.upper(), c.title()) if len(form) == 1), c)


def case_runs(convert):
    """Runs of equal distance whose members lie one or two apart (capital and small letters often alternate)."""
    run = None
    for code in range(HIGHEST):
        distance = ord(convert(chr(code))) - code
        if distance == 0:
            continue
        if run and run[3] == distance and code - run[1] in ((1, 2) if run[0] == run[1] else (run[2],)):
            run[2] = code - run[1]
            run[1] = code
        else:
            if run:
                yield run
            run = [code, code, 1, distance]
    yield run


def table(kind, name, rows):
    print(f"constexpr {kind} {name}[] = {{")
    line = "   "
    for row in rows:
        cell = " {" + ", ".join(hex(v) if i < 2 else str(v) for i, v in enumerate(row)) + "},"
        if len(line) + len(cell) > 120:
            print(line)
            line = "   "
        line += cell
    print(line)
    print("};")


print(f"// Written by tools/unicode_tables.py from Unicode {unicodedata.unidata_version}.")
table("Range", "letters", ranges(lambda c: unicodedata.category(c)[0] == "L"))
table("Range", "decimalDigits", ranges(lambda c: unicodedata.category(c) == "Nd"))
table("CaseRun", "toLower", case_runs(lower))
table("CaseRun", "toUpper", case_runs(upper))
