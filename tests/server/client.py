"""A server process of the test's own, and an app that talks to it."""
import base64
import gzip
import json
import pathlib
import subprocess

import aiohttp

ROOT = pathlib.Path(__file__).resolve().parents[2]


class Server:
    def __init__(self, *options, program=ROOT / "server"):
        self.process = subprocess.Popen(["/usr/bin/python3", program, *map(str, options)],
                                        stdout=subprocess.PIPE, text=True)
        line = self.process.stdout.readline()
        if not line:
            raise RuntimeError("The server did not start.")
        self.urls = json.loads(line)

    def stop(self):
        self.process.terminate()
        self.process.stdout.close()
        return self.process.wait(60)


class App:
    """Speaks packed frames unless told otherwise, and keeps the pushes that came before an answer."""

    def __init__(self, http, urls, packed=True):
        self.http, self.urls, self.packed = http, urls, packed
        self.pushes = []
        self.socket = None

    async def close(self):
        if self.socket:
            await self.socket.close()

    async def connect(self):
        self.socket = await self.http.ws_connect(self.urls["socket"], protocols=["vorelle01"], autoping=False,
                                                 receive_timeout=60)
        return self

    async def login(self, device):
        await self.connect()
        self.account = await self.ask(1001, deviceId=device)
        return self

    async def send(self, number, **data):
        text = json.dumps({"platform": 1, "mid": str(number), "userId": "", "data": data})
        await self.socket.send_str(base64.b64encode(gzip.compress(text.encode(), 9)).decode() if self.packed else text)

    async def receive(self):
        frame = await self.socket.receive()
        if frame.type != aiohttp.WSMsgType.TEXT:
            raise ConnectionError(frame.type)
        text = frame.data if not self.packed else gzip.decompress(base64.b64decode(frame.data)).decode()
        reply = json.loads(text)
        assert None not in [*reply.values(), *reply.get("data", {}).values()], text  # the app drops such a reply
        return reply

    async def ask(self, number, **data):
        await self.send(number, **data)
        while True:
            reply = await self.receive()
            if reply["mId"] == str(number) or reply["mId"] == "1000":
                return reply
            self.pushes.append(reply)

    async def get(self, number, **data):
        """The data of an answer that must be a good one."""
        reply = await self.ask(number, **data)
        assert reply.get("code") == 0, reply
        return reply["data"]

    def take_pushes(self):
        taken, self.pushes = {push["mId"]: push["data"] for push in self.pushes}, []
        return taken

    async def control(self, words):
        async with self.http.post(self.urls["control"], data=words) as answer:
            text = await answer.text()
            assert answer.status == 200, text
            return json.loads(text) if answer.content_type == "application/json" else text
