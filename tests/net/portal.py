#!/usr/bin/python3
"""A network's log-in page: portal.py [CERTIFICATE KEY] prints its port as JSON, and answers as the path says: /302, /cut."""
import asyncio
import json
import ssl
import sys

PAGE = b"<html>Please log in.</html>"


async def serve(reader, writer):
    answer = (await reader.readuntil(b"\r\n\r\n")).split()[1][1:]
    if answer.isdigit():
        writer.write(b"HTTP/1.1 %s Log in\r\nLocation: http://login.invalid/\r\nContent-Length: %d\r\n\r\n%s"
                     % (answer, len(PAGE), PAGE))
    elif answer == b"cut":
        writer.write(b"HTTP/1.1 30")
    writer.close()


async def main():
    secure = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH) if sys.argv[1:] else None
    if secure:
        secure.load_cert_chain(*sys.argv[1:])
    server = await asyncio.start_server(serve, "127.0.0.1", 0, ssl=secure)
    print(json.dumps({"ports": [server.sockets[0].getsockname()[1]]}), flush=True)
    await server.serve_forever()


asyncio.run(main())
