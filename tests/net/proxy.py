#!/usr/bin/python3
"""A proxy that knows every name and leads all of them to this machine: proxy.py prints its port as JSON."""
import asyncio
import json
import re


async def pass_on(reader, writer):
    try:
        while data := await reader.read(1 << 16):
            writer.write(data)
            await writer.drain()
    except ConnectionError:
        pass
    writer.close()


async def serve(reader, writer):
    head = await reader.readuntil(b"\r\n\r\n")
    port = int(re.match(rb"\w+ (?:http://)?[^/ ]*:(\d+)", head)[1])
    server_reader, server_writer = await asyncio.open_connection("127.0.0.1", port)
    if head.startswith(b"CONNECT"):
        writer.write(b"HTTP/1.1 200 Connected\r\n\r\n")
    else:
        server_writer.write(re.sub(rb"http://[^/]*", b"", head, count=1))
    await asyncio.gather(pass_on(reader, server_writer), pass_on(server_reader, writer))


async def main():
    server = await asyncio.start_server(serve, "127.0.0.1", 0)
    print(json.dumps({"ports": [server.sockets[0].getsockname()[1]]}), flush=True)
    await server.serve_forever()


asyncio.run(main())
