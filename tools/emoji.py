#!/usr/bin/python3
"""Takes the pictures out of a colour emoji font, for the tag <emoji=NAME/>:

    emoji.py FONT FOLDER

Every character that has one becomes FOLDER/NAME.png, by its Unicode name: wrapped_present, grinning_face.
FOLDER/names.txt lists them.
"""
import pathlib
import re
import struct
import sys
import unicodedata


def numbers(form, data, at):
    return struct.unpack_from(">" + form, data, at)


def tables(font):
    entries = (numbers("4sIII", font, 12 + 16 * i) for i in range(numbers("H", font, 4)[0]))
    return {tag.decode(): font[start:start + length] for tag, _, start, length in entries}


def characters(cmap):
    """Each character with its glyph, from the one form of the table that reaches beyond 16 bits."""
    starts = (numbers("I", cmap, 8 + 8 * i)[0] for i in range(numbers("H", cmap, 2)[0]))
    start = next(each for each in starts if numbers("H", cmap, each) == (12,))
    for group in range(numbers("I", cmap, start + 12)[0]):
        first, last, glyph = numbers("III", cmap, start + 16 + 12 * group)
        yield from ((chr(code), glyph + code - first) for code in range(first, last + 1))


def pictures(places, bitmaps):
    """Each glyph with its PNG file, in the font's first size."""
    ranges, _, count = numbers("III", places, 8)
    for i in range(count):
        first, last, offset = numbers("HHI", places, ranges + 8 * i)
        index_form, picture_form, base = numbers("HHI", places, ranges + offset)
        if (index_form, picture_form) != (1, 17):
            sys.exit(f"emoji.py: the font keeps its pictures in an unknown form, {index_form} and {picture_form}")
        for glyph, start in enumerate(numbers(f"{last - first + 1}I", places, ranges + offset + 8), first):
            png = base + start + 9  # behind five measures and its length
            yield glyph, bitmaps[png:png + numbers("I", bitmaps, png - 4)[0]]


def main(font, folder):
    table = tables(font.read_bytes())
    png = dict(pictures(table["CBLC"], table["CBDT"]))
    named = {re.sub(r"\W+", "_", unicodedata.name(character).lower()): png[glyph]
             for character, glyph in characters(table["cmap"]) if glyph in png and unicodedata.category(character) == "So"}
    folder.mkdir(parents=True, exist_ok=True)
    for name, picture in named.items():
        (folder / f"{name}.png").write_bytes(picture)
    (folder / "names.txt").write_text("".join(f"{name}\n" for name in sorted(named)))


if __name__ == "__main__":
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    main(*map(pathlib.Path, sys.argv[1:]))
