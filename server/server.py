"""The three services on their ports: the socket, the address service with its event log, and the content."""
import asyncio
import collections

from aiohttp import web

import account, activities, comments, gifts, library, reading  # noqa: F401,E401 - they fill the table of messages
from content import Content
from faults import Faults
from hub import Hub
from store import Store


class Server:
    def __init__(self, options):
        self.options = options
        self.store = Store(options.data)
        self.faults = Faults()
        self.hub = Hub(self.store, self.faults, options.protocol)
        self.content = Content(options.content, options.art, self.faults)
        self.events = collections.deque(maxlen=50_000)
        self.ports = options.port or [0]
        self.listeners = []
        app = web.Application()
        app.add_routes([
            web.get("/ws", self.hub.connect),
            web.get("/srv/whichsrv", self.tell_addresses),
            web.get("/log/eventlog", self.log_event),
            web.get("/{path:.*}", self.content.serve)])
        self.runner = web.AppRunner(app, access_log=None, handle_signals=False)

    async def start(self):
        """Listens on the same ports again after a stop."""
        if self.listeners:
            return
        if not self.runner.server:
            await self.runner.setup()
        loop = asyncio.get_running_loop()
        for place, port in enumerate(self.ports):
            listener = await loop.create_server(self.runner.server, self.options.listen, port)
            self.ports[place] = listener.sockets[0].getsockname()[1]
            self.listeners.append(listener)

    def stop(self):
        for listener in self.listeners:
            listener.close()
        self.listeners.clear()
        self.drop_connections()

    def drop_connections(self):
        connections = [connection for connection in self.runner.server.connections if connection.transport]
        for connection in connections:
            connection.transport.abort()
        return len(connections)

    async def tell_addresses(self, request):
        """All services answer at the address where this one was reached, also from a phone."""
        await self.faults.wait_if_hanging()
        return web.json_response({"serverWsUrl": f"ws://{request.host}/ws", "cdnUrl": f"http://{request.host}"})

    async def log_event(self, request):
        self.events.append(dict(request.query))
        return web.Response(text="ok\n")
