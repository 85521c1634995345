#!/usr/bin/env python3
"""Writes the character classes and the case map that core/Utf.cpp looks up, or the letters of PlainLetter.

    tools/unicode_tables.py > src/core/UnicodeTables.inc
    tools/unicode_tables.py plain > src/engine/text/PlainLetters.inc
"""
import re
import sys
import unicodedata

HIGHEST = 0x110000
# How Latin letters are written whose names name no other one.
BY_SOUND = {"SHARP S": "ss", "THORN": "th", "ETH": "d", "ENG": "n", "SCHWA": "e", "OPEN E": "e", "OPEN O": "o"}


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


def by_name(part):
    """ø is a SMALL LETTER O WITH STROKE, œ a SMALL LIGATURE OE."""
    name = re.fullmatch("LATIN SMALL (?:LETTER|LIGATURE) (?:DOTLESS |LONG )?(.+?)(?: WITH .*)?", unicodedata.name(part, ""))
    return part if not name else BY_SOUND.get(name[1]) or (name[1].lower() if len(name[1]) < 3 else part)


def plain_letters():
    """Those of living alphabets, which have capitals, from which no decomposition takes what makes them special."""
    for code in range(0x80, HIGHEST):
        parts = [each for each in unicodedata.normalize("NFKD", chr(code)) if not unicodedata.combining(each)]
        text = "".join(each if each.isascii() else by_name(each) for each in parts)
        if chr(code).upper() != chr(code) and text.isascii() and not "".join(parts).isascii():
            yield code, f'"{text}"'


def table(kind, name, rows):
    print(f"constexpr {kind} {name}[] = {{")
    line = "   "
    for row in rows:
        cell = " {" + ", ".join(hex(v) if i < 2 and type(v) is int else str(v) for i, v in enumerate(row)) + "},"
        if len(line) + len(cell) > 120:
            print(line)
            line = "   "
        line += cell
    print(line)
    print("};")


print(f"// Written by tools/unicode_tables.py from Unicode {unicodedata.unidata_version}.")
if sys.argv[1:] == ["plain"]:
    table("PlainForm", "plainForms", plain_letters())
else:
    table("Range", "letters", ranges(lambda c: unicodedata.category(c)[0] == "L"))
    table("Range", "decimalDigits", ranges(lambda c: unicodedata.category(c) == "Nd"))
    table("CaseRun", "toLower", case_runs(lower))
    table("CaseRun", "toUpper", case_runs(upper))
