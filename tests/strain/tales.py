"""Small made-up books, and what each must say to a reader who goes this way or that."""
import collections
import json

import lasting  # which knows the way to test_rules
from test_rules import DOT, add, call, choice, command, line, logic, option, value

COUNTED = "coins", "trust", "fear"
SCRIPT = """
class Thing { constructor(name) { this.name = name }  called() { return toString(this.name) } }
tab = { coins = 0, trust = 0, fear = 0, word = "tide", mood = "even", bag = [] }
function below(name, limit) { return toNumber(tab[name]) < toNumber(limit) }
function takes(name, amount) { tab[name] = toNumber(tab[name]) - toNumber(amount) return "" }
function pays(name, amount) {
    if (below(name, amount)) { return false }
    takes(name, amount)
    return true
}
function packs(name) { tab.bag.add(Thing(name)) return "" }
function bag() { return String.join("-", tab.bag.map((thing) => { return thing.called() })) }
"""
# Of a chapter: it finds the story's values, and sets one of its own, in its variables and beside them.
OWN_SCRIPT = """
tab.mood = below("trust", 3) ? "cold" : "warm"
tab.fear = 9
then = toString(toNumber(tab.coins))
function began() { return then }
"""
PHONES = "Tel", "Sms", "Twitter"
END = "end"

# A line, a choice or an option as the reader sees it, the story's variables from there on, and the options' keys.
Shown = collections.namedtuple("Shown", "key speaker text values options", defaults=[()])


class Tale:
    def __init__(self, dice):
        self.dice, self.nodes, self.prices = dice, {}, {}
        self.is_plain = dice.random() < 0.2  # of text alone
        self.tickets = dice.choice([0, 0, 1])  # for each further chapter
        self.own_scripts = set()  # the chapters that have one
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
        if self.dice.random() < 0.5:
            self.own_scripts.add(number)
        if self.dice.random() < 0.2:
            self.put_phone()
        parts = [self.put_line, self.put_line, self.put_count, self.put_choice, self.put_choice, self.put_pop_up,
                 self.put_condition, self.put_phone]
        for part in self.dice.choices(parts, k=self.dice.randint(3, 9)) + [self.put_line]:
            stops.append(part()["k"])
        self.chapter[-1]["ne"] = END
        self.nodes.update({node["k"]: node for node in self.chapter})
        kinds = ["n"] if self.is_plain else ["n", "b", "cmd"]
        return [key for key in stops if self.nodes[key]["t"] in kinds and "pre" not in self.nodes[key]
                and self.nodes[key].get("cmd", {}).get("m") != "stage"]

    def change(self):
        name, amount = self.dice.choice(COUNTED), self.dice.randint(1, 3)
        return self.dice.choice([add(name, amount), add(name, amount), call("takes", name, amount),
                                 call("packs", self.key_behind())])

    def put_line(self):
        changes = [self.change()] * (self.dice.random() < 0.3)
        said = [*map(value, COUNTED), value("word"), value("mood"), call("bag")]
        said += [call("began")] * (self.number in self.own_scripts)
        gaps = ", ".join(f"{{{number}}}" for number in range(len(changes), len(changes) + len(said)))
        return self.put(line(f"Line {self.key_behind()}. {gaps}.", *changes, *said))

    def put_count(self):
        return self.put(logic(self.change()))

    def put_condition(self):
        """A line that some readers never see. A chapter's first node is always shown."""
        if not self.chapter:
            return self.put_line()
        condition = call(self.dice.choice(["below", "pays"]), self.dice.choice(COUNTED), 3)
        node = self.put(line(f"Only {self.key_behind()}.", pre=[condition]))
        node["elne"] = node["ne"]
        return node

    def put_pop_up(self):
        return self.put(self.dice.choice([
            command("open.typeText", openTypeTextC="Later"),
            command("open.letter", c=["Dear you,", "Come.", "Me"]),
            command("open.inputVar", n="word", title="A word?", defaultStr=f"word{self.key_behind()}", length=20,
                    inputType=0)]))

    def put_phone(self):
        """Or the way back from it."""
        return self.put(self.dice.choice([
            command("stage.main"),
            command("stage.phone", stagePhoneT=self.dice.choice(PHONES), self="ann", tag=self.dice.choice(["bo", "cy"]))]))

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
        people = [{"name": name, "displayName": name.title()} for name in ("ann", "bo", "cy")]
        files = {"info.json": json.dumps({"characters": people}), "pictures/cover.svg": DOT, "scripts/common.txt": SCRIPT,
                 "scripts/own.txt": OWN_SCRIPT}
        for number in range(1, len(self.chapters) + 1):
            book["chapters"].append({"prices": self.of_chapter(self.prices, number)})
            info = json.dumps({"script": ["common"] + ["own"] * (number in self.own_scripts), "start": f"{number}01"})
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
        values = dict.fromkeys(COUNTED, 0) | {"word": "tide", "mood": "even", "bag": (), "assigned": frozenset()}
        return self.shown_from("101", self.enter(1, values))

    def enter(self, chapter, values):
        """Its own script finds the story's values. What a statement has assigned stays."""
        if chapter not in self.own_scripts or self.is_plain:
            return values
        own = {"mood": "cold" if values["trust"] < 3 else "warm", "fear": 9}
        return values | {name: each for name, each in own.items() if name not in values["assigned"]} | {
            "began": str(values["coins"])}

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
                key, values = f"{chapter}01", self.enter(chapter, values)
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
        """In a book of text alone no condition does. One may take what it asks for."""
        if "pre" not in node or self.is_plain:
            return "pre" not in node
        [condition] = node["pre"]
        name, amount = condition["p"]
        is_below = values[name] < amount
        if condition["fn"] == "below" or is_below:
            return is_below == (condition["fn"] == "below")
        values[name] -= amount
        return True

    def run(self, statements, values):
        """Returns what stands in the text's gaps: in a book of text alone, the names."""
        said = []
        for each in statements:
            if each.get("o"):
                said.append(each["n"] if self.is_plain else values[each["n"]])
                continue
            said.append("")
            if self.is_plain:
                continue
            match each:
                case {"fn": "bag"}:
                    said[-1] = "-".join(values["bag"])
                case {"fn": "began"}:
                    said[-1] = values["began"]
                case {"fn": "packs", "p": [name]}:
                    values["bag"] += name,
                case {"fn": "takes", "p": [name, amount]}:
                    values[name] -= amount
                case {"p": [name, amount]}:
                    values[name] += amount
                    values["assigned"] |= {name}
        return said
