"""The three services on their ports: the socket, the address service with its event log, and the content."""
import asyncio
import collections
import contextlib
import ctypes
import email.utils
import socket
import ssl
import struct

from aiohttp import web

import account  # noqa: F401 - this module and those it uses fill the table of messages
import books
from comments import add_first_comments
from content import Content
from faults import SERVICES, Faults
from hub import Hub
from store import Store

PAGE = """<!DOCTYPE html>
<html><head><title>Sign in to the network</title></head><body><p>Please sign in.</p></body></html>
"""

# A socket's filter, and one that takes nothing.
SO_ATTACH_FILTER = 26
NOTHING = ctypes.create_string_buffer(struct.pack("HBBI", 6, 0, 0, 0))


def reserve(address, port):
    """Holds a port without listening on it, so that no other program is given it while the server is stopped."""
    holder = socket.socket(socket.AF_INET6 if ":" in address else socket.AF_INET)
    holder.setsockopt(socket.SOL_SOCKET, socket.SO_REUSEADDR, 1)
    holder.bind((address, port))
    return holder


class Server:
    def __init__(self, options):
        self.options = options
        self.store = Store(options.data)
        add_first_comments(self.store)
        self.faults = Faults()
        self.hub = Hub(self.store, self.faults, options.protocol)
        self.content = Content(options.content, self.faults)
        books.CONTENT[:] = self.content.folders
        books.keep_up(self.store)
        self.events = collections.deque(maxlen=50_000)
        self.fetched = collections.deque(maxlen=50_000)
        self.reserved = [reserve(options.listen, port) for port in options.port or [0]]
        self.ports = [each.getsockname()[1] for each in self.reserved]
        self.tls = None
        if options.tls:
            self.tls = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH)
            self.tls.load_cert_chain(*options.tls)
        self.listeners = []
        self.stranded = []  # sockets that nobody serves
        app = web.Application(middlewares=[self.make_trouble])
        app.add_routes([
            web.get("/ws", self.hub.connect),
            web.get("/srv/whichsrv", self.tell_addresses),
            web.route("*", "/log/eventlog", self.log_event),
            web.get("/{path:.*}", self.content.serve)])
        self.runner = web.AppRunner(app, access_log=None, handle_signals=False)

    @web.middleware
    async def make_trouble(self, request, handler):
        if not request.path.startswith(SERVICES):
            self.fetched.append({"method": request.method, "path": request.path, "range": request.headers.get("Range", "")})
        await self.faults.wait_if_hanging()
        if not request.transport:
            return web.Response()  # the app has hung up meanwhile
        status = self.faults.take_status(request.path)
        if status == "page":
            return web.Response(text=PAGE, content_type="text/html")
        if status:
            return web.Response(status=status, text=f"{status}\n")
        return await handler(request)

    async def start(self):
        """Listens on the same ports again after a stop."""
        if self.listeners:
            return
        if not self.runner.server:
            await self.runner.setup()
        loop = asyncio.get_running_loop()
        for port in self.ports:
            self.listeners.append(await loop.create_server(self.runner.server, self.options.listen, port, ssl=self.tls))

    def stop(self):
        for listener in self.listeners:
            listener.close()
        self.listeners.clear()
        self.drop_connections()

    def drop_connections(self):
        connections = [connection for connection in self.runner.server.connections if connection.transport]
        for connection in connections:
            connection.transport.abort()
        while self.stranded:
            self.stranded.pop().close()
        return len(connections)

    def strand_connections(self):
        """Both ends take these connections for open, and nothing arrives. The filter needs root; without it the system
        still acknowledges what is sent, and nobody reads it."""
        connections = [connection for connection in self.runner.server.connections if connection.transport]
        for connection in connections:
            end = connection.transport.get_extra_info("socket").dup()
            with contextlib.suppress(PermissionError):
                end.setsockopt(socket.SOL_SOCKET, SO_ATTACH_FILTER, struct.pack("HL", 1, ctypes.addressof(NOTHING)))
            self.stranded.append(end)
            connection.transport.abort()  # ends all but the socket, which the copy keeps open
        return len(connections)

    async def tell_addresses(self, request):
        """All services answer at the address where this one was reached, also from a phone."""
        s = "s" if self.tls else ""
        return web.json_response({"serverWsUrl": f"ws{s}://{request.host}/ws", "cdnUrl": f"http{s}://{request.host}"},
                                 headers={"Date": email.utils.formatdate(self.store.now() / 1000, usegmt=True)})

    async def log_event(self, request):
        """Keeps the query, and the text fields of a form that was posted."""
        form = {name: value for name, value in (await request.post()).items() if isinstance(value, str)}
        self.events.append({**request.query, **form})
        return web.Response(text="ok\n")
