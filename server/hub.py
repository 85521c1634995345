"""The connections of the apps: each frame is read, answered from the table of messages, and sent in request order."""
import asyncio
import collections
import contextlib
import itertools
import sys
import traceback

from aiohttp import WSMsgType, web

import books
import frames
from messages import LOGIN_ELSEWHERE, NOT_FOUND, TABLE, Refused, Reply
from store import Reader

LOST_LOGIN, UNREADABLE, BANK_CHANGED, BAG_CHANGED = 1000, 9000, 1009, 1086
BROKEN = 500
MOST_UNSENT = 5000  # answers; a peer that reads none of them is read no further


class Session:
    """One socket, and who speaks through it."""

    numbers = itertools.count(1)

    def __init__(self, socket, transport, others):
        self.number = next(self.numbers)
        self.socket = socket
        self.transport = transport
        self.others = others  # and this one
        self.account = None
        self.bank = None  # the balances that the app was told last
        self.device = ""
        self.kicked = False
        self.packed = True
        self.unsent = asyncio.Queue()
        self.held = None  # an answer that goes out after the next one

    def send(self, number, data=None, code=0, text="", delay=0):
        reply = {"mId": str(number), "userId": str(self.account or ""), "code": code, "msg": text}
        if data is not None:
            reply["data"] = data
        self.send_frame(frames.pack(reply, self.packed), delay)

    def send_frame(self, text, delay=0):
        self.unsent.put_nowait((text, delay))

    def send_lost_login(self):
        """Only a reply without a code makes the app ask its reader to connect again."""
        self.send_frame(frames.pack({"mId": str(LOST_LOGIN)}, self.packed))

    async def write(self):
        while True:
            text, delay = await self.unsent.get()
            if delay:
                await asyncio.sleep(delay)
            with contextlib.suppress(ConnectionError):
                await self.socket.send_str(text)
            self.unsent.task_done()


class Hub:
    def __init__(self, store, faults, protocol):
        self.store = store
        self.faults = faults
        self.protocol = protocol
        self.sessions = set()
        self.received = collections.deque(maxlen=50_000)

    async def connect(self, request):
        offered = request.headers.get("Sec-WebSocket-Protocol", "").replace(" ", "").split(",")
        if self.protocol not in offered:
            return web.Response(status=400, text="This address speaks another WebSocket sub-protocol.\n")
        socket = web.WebSocketResponse(protocols=[self.protocol], autoping=False, compress=False,
                                       max_msg_size=frames.LARGEST_FRAME)
        await socket.prepare(request)
        session = Session(socket, request.transport, self.sessions)
        self.sessions.add(session)
        writer = asyncio.create_task(session.write())
        try:
            async for frame in socket:
                await self.faults.wait_if_hanging()
                if not request.transport or request.transport.is_closing():
                    break  # dropped: what has arrived and was not read is lost with it
                if frame.type == WSMsgType.PING:
                    await socket.pong(frame.data)
                    self.tell_bank(session)  # a ticket may have come back
                elif frame.type == WSMsgType.TEXT:
                    self.read(session, frame.data)
                elif frame.type == WSMsgType.BINARY:
                    session.send(UNREADABLE, {}, UNREADABLE, "Messages are text frames.")
                if session.unsent.qsize() > MOST_UNSENT:
                    await session.unsent.join()
        except ConnectionError:
            pass
        finally:
            writer.cancel()
            self.sessions.discard(session)
        return socket

    def read(self, session, frame):
        try:
            message, session.packed = frames.unpack(frame)
        except frames.Unreadable as error:
            session.send(UNREADABLE, {}, UNREADABLE, str(error))
            return
        name, data = str(message.get("mid", "")), message.get("data") or {}
        if not isinstance(data, dict):
            session.send(UNREADABLE, {}, UNREADABLE, "\"data\" is not an object.")
            return
        number = int(name) if name.isascii() and name.isdigit() and len(name) <= 9 else None
        if number is not None and self.faults.take("swallow", number):
            return
        shown = {**data, "thirdToken": "(hidden)"} if "thirdToken" in data else data
        self.received.append({"at": self.store.now(), "connection": session.number, "packed": session.packed,
                              "mid": name, "userId": message.get("userId"), "account": session.account,
                              "data": shown})
        if number is None:
            session.send(UNREADABLE, {}, UNREADABLE, "\"mid\" is not the number of a message.")
            return
        self.answer(session, number, data)

    def answer(self, session, number, data):
        refusal = self.faults.take("refuse", number)
        message = TABLE.get(number)
        if refusal:
            self.reply(session, number, {}, *refusal)
        elif message is None:
            self.reply(session, number, {}, NOT_FOUND, f"The server knows no message {number}.")
        elif message.needs_login and session.kicked:
            self.reply(session, number, {}, LOGIN_ELSEWHERE, "This account is open on another device.")
        elif message.needs_login and not session.account:
            session.send_lost_login()
        else:
            self.handle(session, number, message, data)

    def handle(self, session, number, message, data):
        """Balances and items that changed are pushed before the reply, which may show them."""
        before = session.account, session.device, session.bank
        reader = Reader(self.store, session)
        try:
            self.look_for_editions()
            with self.store:
                reply = message(reader, data)
        except Refused as refusal:
            session.account, session.device, session.bank = before
            self.reply(session, number, {}, refusal.code, str(refusal))
            return
        except Exception:  # a fault of one message must not end the others
            session.account, session.device, session.bank = before
            traceback.print_exc(file=sys.stderr)
            self.reply(session, number, {}, BROKEN, "That did not work. Please try again.")
            return
        if session.account != before[0]:
            session.kicked = False
            self.leave_other_devices(session)
        self.tell_bank(session)
        if reader.bag_changed:
            self.handle(session, BAG_CHANGED, TABLE[BAG_CHANGED], {})
        for push in reader.pushes:
            session.send(*push)
        if isinstance(reply, Reply):
            self.reply(session, number, reply.data, reply.code, reply.text)
        elif message.answered:
            self.reply(session, number, reply or {})

    def look_for_editions(self):
        """Readers keep the last ones while no file can be opened, since very many are connected."""
        try:
            books.keep_up(self.store)
        except OSError as error:
            print(f"The library stays as it was: {error}", file=sys.stderr)

    def reply(self, session, number, data, code=0, text=""):
        delay = self.faults.take("delay", number) or 0
        other = self.faults.take("answer", number)
        if self.faults.take("lose", number):
            return
        if self.faults.take("break", number):
            return session.transport.abort()
        answer = number, other if other is not None else data, code, text, delay
        if self.faults.take("swap", number) and not session.held:
            session.held = answer
            return
        session.send(*answer)
        if session.held:
            held, session.held = session.held, None
            session.send(*held)

    def tell_bank(self, session):
        """Pushes the balances when they are no longer those that the app knows."""
        bank = Reader(self.store, session).bank()
        if bank and bank != session.bank:
            session.bank = bank
            session.send(BANK_CHANGED, bank)

    def leave_other_devices(self, session):
        for other in self.sessions:
            if other is not session and other.account == session.account and other.device != session.device:
                other.send(LOGIN_ELSEWHERE, {}, LOGIN_ELSEWHERE, "This account is now open on another device.")
                other.kicked = True
                other.account = None
