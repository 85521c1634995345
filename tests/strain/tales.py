"""Small made-up books, and what each must say to a reader who goes this way or that."""
import collections
import json

import lasting  # which knows the way to test_rules
from test_rules import DOT, add, call, choice, command, line, logic, option, value

COUNTED = "coins", "trust", "fear"
SCRIPT = """
tab = { coins = 0, trust = 0, fear = 0, word = "tide" }
function below(name, limit) { return toNumber(tab[name]) < toNumber(limit) }
"""
END = "end"

# A line, a choice or an option as the reader sees it, the story's variables from there on, and the options' keys.
Shown = collections.namedtuple("Shown", "key speaker text values options", defaults=[()])


class Tale:
    def __init__(self, dice):
        self.dice, self.nodes, self.prices = dice, {}, {}
        self.is_plain = dice.random() < 0.2  # of text alone
        self.tickets = dice.choice([0, 0, 1])  # for each further chapter
        self.chapters = [self.write_chapter(number) for number in range(1, dice.randint(1, 3) + 1)]
        self.stops = [key for chapter in self.chapters for key in chapter]
        self.options = [key for key, node in self.nodes.items() if node["t"] == "bo"]

    # --- Writing. A key begins with the number of its chapter.

    def put(self, node):
        here = self.chapter
        here.append({"k": f"{self.number}{len(here) + 1:02}", "li": len(here) + 1, "ne": self.key_behind(1), **node})
        return here[-1]

    def key_behind(self, more=0):
        return f"{self.number}{len(self.chapter) + 1 + more:02}"

    def write_chapter(self, number):
        """Returns the keys of what every reader comes by: lines, choices and pop-ups."""
        self.number, self.chapter, stops = number, [], []
        parts = [self.put_line, self.put_line, self.put_count, self.put_choice, self.put_choice, self.put_pop_up,
                 self.put_condition]
        for part in self.dice.choices(parts, k=self.dice.randint(3, 9)) + [self.put_line]:
            stops.append(part()["k"])
        self.chapter[-1]["ne"] = END
        self.nodes.update({node["k"]: node for node in self.chapter})
        kinds = ["n"] if self.is_plain else ["n", "b", "cmd"]
        return [key for key in stops if self.nodes[key]["t"] in kinds and "pre" not in self.nodes[key]]

    def change(self):
        return add(self.dice.choice(COUNTED), self.dice.randint(1, 3))

    def put_line(self):
        changes = [self.change()] * (self.dice.random() < 0.3)
        coins, trust, fear, word = (f"{{{number + len(changes)}}}" for number in range(4))
        text = f"Line {self.key_behind()}. Coins {coins}, trust {trust}, fear {fear}, {word}."
        return self.put(line(text, *changes, *map(value, COUNTED), value("word")))

    def put_count(self):
        return self.put(logic(self.change()))

    def put_condition(self):
        """A line that some readers never see. A chapter's first node is always shown."""
        if not self.chapter:
            return self.put_line()
        node = self.put(line(f"Only {self.key_behind()}.", pre=[call("below", self.dice.choice(COUNTED), 3)]))
        node["elne"] = node["ne"]
        return node

    def put_pop_up(self):
        return self.put(self.dice.choice([
            command("open.typeText", openTypeTextC="Later"),
            command("open.letter", c=["Dear you,", "Come.", "Me"]),
            command("open.inputVar", n="word", title="A word?", defaultStr=f"word{self.key_behind()}", length=20,
                    inputType=0)]))

    def put_choice(self):
        node, options, ends = self.put(choice(f"Choice {self.key_behind()}?")), [], []
        for number in range(self.dice.randint(2, 3)):
            key = self.key_behind()
            price = self.dice.randint(1, 6) if self.dice.random() < 0.4 else 0
            condition = {}
            if number and self.dice.random() < 0.3:
                condition["pre"] = [call("below", self.dice.choice(COUNTED), 3)]
            if price:
                self.prices[key] = price
            changes = [self.change()] * (self.dice.random() < 0.2)  # which count when it is offered
            options.append(self.put(option(f"Option {key}", *changes, price=str(price or ""), **condition))["k"])
            for part in self.dice.choices([self.put_count, self.put_line], k=self.dice.randint(0, 2)):
                part()
            ends.append(self.chapter[-1])
        for each in ends:
            each["ne"] = self.key_behind()
        node["b"]["bo"] = options
        return node

    def save(self, folder):
        book = {"bookName": "Tale", "tickets": self.tickets, "chapters": []}
        files = {"info.json": "{}", "pictures/cover.svg": DOT, "scripts/common.txt": SCRIPT}
        for number in range(1, len(self.chapters) + 1):
            book["chapters"].append({"prices": self.of_chapter(self.prices, number)})
            info = json.dumps({"script": ["common"], "start": f"{number}01"})
            nodes = ",\n".join(map(json.dumps, self.of_chapter(self.nodes, number).values()))
            files[f"chapters/{number}.json"] = f'{{"info": {info}, "content": [\n{nodes}\n]}}\n'
        files["book.json"] = json.dumps(book | {"readType": "TextRead"} if self.is_plain else book)
        for path, text in files.items():
            (folder / path).parent.mkdir(parents=True, exist_ok=True)
            (folder / path).write_text(text)

    @staticmethod
    def of_chapter(table, number):
        return {key: each for key, each in table.items() if key[0] == str(number)}

    # --- Reading

    def begin(self):
        return self.shown_from("101", dict.fromkeys(COUNTED, 0) | {"word": "tide"})

    def behind(self, shown, key):
        """What the reader sees next; at a choice, the option with that key. Nothing behind the last line."""
        node = self.nodes[shown.key]
        if node["t"] != "b":
            return self.shown_from(node["ne"], shown.values, int(shown.key[0]))
        return Shown(key, ">", self.nodes[key]["bo"]["m"], shown.values) if key in shown.options else None

    def shown_from(self, key, values, chapter=1):
        values = dict(values)
        while True:
            if key == END:
                if chapter == len(self.chapters):
                    return None
                chapter += 1
                key = f"{chapter}01"
            node = self.nodes[key]
            if not self.holds(node, values):
                key = node["elne"]
                continue
            said = self.run(node.get("l", []), values)
            kind = node["t"]
            if kind == "n" or (kind == "b" and not self.is_plain) or kind == "bo":
                options = [each for each in node[kind].get("bo", ()) if self.holds(self.nodes[each], values)]
                for each in options:
                    self.run(self.nodes[each]["l"], values)
                return Shown(key, ">" if kind == "bo" else "", node[kind]["m"].format(*said), values, options)
            if kind == "cmd" and node["cmd"]["a"] == "inputVar" and not self.is_plain:
                values[node["cmd"]["p"]["n"]] = node["cmd"]["p"]["defaultStr"]
            key = node["ne"]

    def holds(self, node, values):
        """In a book of text alone no condition does."""
        return "pre" not in node or not self.is_plain and all(
            values[each["p"][0]] < each["p"][1] for each in node["pre"])

    def run(self, statements, values):
        """Returns what stands in the text's gaps: in a book of text alone, the names."""
        said = []
        for each in statements:
            if each.get("o"):
                said.append(each["n"] if self.is_plain else values[each["n"]])
                continue
            said.append("")
            if not self.is_plain:
                values[each["p"][0]] += each["p"][1]
        return said
