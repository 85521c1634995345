"""The control address: tests and people tell the server in words what to do, one command a line."""
import inspect
import json
import pathlib

from aiohttp import web

import books
import reading
from comments import add_first_comments
from store import BANK, Reader

COMMANDS = {}


class Unclear(Exception):
    """The words are no command."""


def command(function):
    """The arguments are words in the order of the signature, and the last one takes the rest of the line."""
    COMMANDS[function.__name__.rstrip("_")] = function
    return function


def _message(word):
    return None if word == "all" else int(word)


class Control:
    def __init__(self, server):
        self.server = server

    async def start(self, port):
        """Stays on loopback, also when phones may reach the other ports."""
        app = web.Application()
        app.add_routes([web.post("/control", self.obey)])
        runner = web.AppRunner(app, access_log=None, handle_signals=False)
        await runner.setup()
        site = web.TCPSite(runner, "127.0.0.1", port)
        await site.start()
        return site._server.sockets[0].getsockname()[1]

    async def obey(self, request):
        if "Origin" in request.headers:  # a web page in somebody's browser
            return web.Response(status=403, text="Commands do not come from web pages.\n")
        answers = []
        for line in (await request.text()).splitlines():
            if not line.strip():
                continue
            try:
                answers.append(await self.run(line.strip()))
            except (Unclear, ValueError, TypeError) as error:
                return web.Response(status=400, text=f"{line}: {error}\nThe word \"help\" lists the commands.\n")
        if len(answers) == 1 and not isinstance(answers[0], str):
            return web.json_response(answers[0])
        return web.Response(text="".join(a if isinstance(a, str) else json.dumps(a) + "\n" for a in answers) or "ok\n")

    async def run(self, line):
        name, _, rest = line.partition(" ")
        if name not in COMMANDS:
            raise Unclear("There is no such command.")
        function = COMMANDS[name]
        places = list(inspect.signature(function).parameters.values())[1:]
        words = rest.split(None, len(places) - 1) if places else []
        if sum(place.default is place.empty for place in places) > len(words):
            raise Unclear("Something is missing: " + usage(name))
        values = [_read(name, place, word) for place, word in zip(places, words)]
        answer = function(self.server, *values)
        if inspect.isawaitable(answer):
            answer = await answer
        return "ok\n" if answer is None else answer


def _read(name, place, word):
    try:
        return place.annotation(word)
    except json.JSONDecodeError:
        raise  # it says where the fault is
    except ValueError:
        raise Unclear(f"{place.name.upper()} cannot be {word}: {usage(name)}") from None


def usage(name):
    places = list(inspect.signature(COMMANDS[name]).parameters.values())[1:]
    return " ".join([name] + [place.name.upper() if place.default is place.empty else f"[{place.name.upper()}]"
                              for place in places])


@command
def help_(server):
    """lists the commands"""
    return "".join(f"{usage(name):42}{function.__doc__}\n" for name, function in COMMANDS.items())


@command
def drop(server):
    """breaks every connection"""
    return {"dropped": server.drop_connections()}


@command
def strand(server):
    """lets nothing through on the connections that are open, and new ones work: the app has changed its network"""
    return {"stranded": server.strand_connections()}


@command
def stop(server):
    """closes the ports and breaks every connection; the control address stays"""
    server.stop()


@command
async def start(server):
    """opens the same ports again"""
    await server.start()


@command
def hang(server, on: str = "on"):
    """accepts connections and answers nothing, not even pings, until "hang off\""""
    server.faults.hanging = on != "off"


@command
def refuse(server, message: _message, code: int, times: int = 1, text: str = "Refused on request."):
    """refuses a message (a number or "all") with a code, once or more often; 0 times: always"""
    server.faults.add("refuse", message, (code, text), times)


@command
def delay(server, message: _message, seconds: float, times: int = 1):
    """answers late; later answers wait behind it"""
    server.faults.add("delay", message, seconds, times)


@command
def lose(server, message: _message, times: int = 1):
    """does what a message asks and never answers"""
    server.faults.add("lose", message, True, times)


@command
def break_(server, message: _message, times: int = 1):
    """does what a message asks, and breaks its connection in place of an answer"""
    server.faults.add("break", message, True, times)


@command
def swallow(server, message: _message, times: int = 1):
    """behaves as if a message had never arrived"""
    server.faults.add("swallow", message, True, times)


@command
def swap(server, message: _message, times: int = 1):
    """sends an answer after the one that follows it"""
    server.faults.add("swap", message, True, times)


@command
def answer(server, message: _message, data: json.loads):
    """from now on answers a message with this JSON as "data\""""
    server.faults.add("answer", message, data, 0)


@command
def push(server, message: int, code: int = 0, data: json.loads = None):
    """sends a message to every connection; 1009 alone sends each reader's own balances"""
    for session in server.hub.sessions:
        if message == 1009 and data is None and session.account:
            session.send(message, Reader(server.store, session).bank(), code)
        else:
            session.send(message, data if data is not None else {}, code)


@command
def frame(server, text: str):
    """sends this text to every connection as it is, not packed"""
    for session in server.hub.sessions:
        session.send_frame(text)


@command
def burst(server, count: int, message: int = 1009):
    """sends a message many times at once"""
    for session in server.hub.sessions:
        data = Reader(server.store, session).bank() if message == 1009 else {}
        for _ in range(count):
            session.send(message, data or {})


@command
def bank(server, name: str, value: int):
    """sets a balance (freeDiamond, paidTicket ...) of every reader who is connected"""
    if name not in BANK:
        raise Unclear("The balances are " + ", ".join(BANK) + ".")
    for session in server.hub.sessions:
        if session.account:
            server.store.run(f"UPDATE accounts SET {name} = ? WHERE id = ?", value, session.account)
            server.hub.tell_bank(session)


@command
def http(server, status: str, part: str = "", times: int = 0):
    """answers content requests, or all whose path has PART in it, with a status or a web "page"; "off" ends it"""
    wanted = "page" if status == "page" else None if status == "off" else int(status)
    server.faults.status = wanted and (wanted, part, times)


@command
def ranges(server, on: str):
    """"ranges off" sends whole files to those who ask for a part"""
    server.faults.ignore_ranges = on == "off"


@command
def cut(server, after: str):
    """breaks off every file after so many bytes; "off" ends it"""
    server.faults.cut_after = None if after == "off" else int(after)


@command
def slow(server, bytes_per_second: str):
    """sends files at this speed; "off" ends it"""
    server.faults.bytes_per_second = None if bytes_per_second == "off" else int(bytes_per_second)


@command
def cache(server, on: str = "on"):
    """gives out each file as it was when its address was first asked for, until "cache off\""""
    server.faults.cached = None if on == "off" else {}


@command
def manifest(server, name: str):
    """serves another file of the same folder in place of wwwResourceS.xml; "off" ends it"""
    server.faults.manifest = None if name == "off" else name


@command
def videos(server, on: str):
    """"videos on" lets videos open choices in place of diamonds"""
    reading.VIDEOS["open"] = on != "off"


@command
def titles(server, extra: int):
    """adds so many made-up titles to the library"""
    books.MADE_UP[:] = range(1, extra + 1)
    books.fill()


@command
def rewrite(server, book: str, chapter: int):
    """offers a chapter as if a new version of it had been published"""
    if book not in books.BOOKS or not books.rewrite(book, chapter):
        raise Unclear("The content server has no such chapter.")


@command
def publish(server, folder: pathlib.Path):
    """serves this folder in place of the first one: the next edition of its books is out"""
    if not folder.is_dir():
        raise Unclear("There is no such folder.")
    if not (folder / ".editions").is_dir():
        raise Unclear("This folder holds nothing that the packer has published.")
    server.content.folders[:1] = books.CONTENT[:1] = [folder.resolve()]


@command
def clock(server, hours: float):
    """moves the server's clock ahead of the real one"""
    server.store.clock_offset = int(hours * 3_600_000)


@command
def received(server, message: str = "all", connection: int = 0):
    """lists the messages that came: all, those of one number, those of one connection"""
    return [entry for entry in server.hub.received
            if message in ("all", entry["mid"]) and connection in (0, entry["connection"])]


@command
def connections(server):
    """lists the open sockets, and who is logged in on each"""
    return [{"connection": session.number, "account": session.account} for session in server.hub.sessions]


@command
def events(server):
    """lists the queries that the event log got"""
    return list(server.events)


@command
def fetched(server):
    """lists what was asked of the content server"""
    return list(server.fetched)


@command
def forget(server):
    """empties these lists"""
    server.fetched.clear()
    server.hub.received.clear()
    server.events.clear()


@command
def heal(server):
    """ends every fault"""
    server.faults.clear()


@command
def reset(server):
    """ends every fault, forgets all accounts and lists, and breaks every connection"""
    heal(server)
    forget(server)
    for each in books.REWRITTEN, books.EDITIONS, books.MADE_UP:
        each.clear()
    videos(server, "off")
    clock(server, 0)
    server.store.empty()
    add_first_comments(server.store)
    books.keep_up(server.store)
    server.drop_connections()
