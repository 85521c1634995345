"""The content server: bundles, manifests, chapters and pictures as files, whole or from where a transfer stopped."""
import asyncio
import os
import pathlib
import re
import time

from aiohttp import web

from books import REWRITTEN

MANIFEST = "wwwResourceS.xml"
BLOCK = 256 * 1024


class Content:
    def __init__(self, folders, faults):
        self.folders = [pathlib.Path(folder).resolve() for folder in folders]
        self.faults = faults

    def find(self, name):
        """The file of this name, from the first folder that has it, unless it lies outside or in a hidden folder."""
        try:
            for folder in self.folders:
                path = (folder / name).resolve()
                if path.is_relative_to(folder) and path.is_file() and "/." not in f"/{path.relative_to(folder)}":
                    return path
        except (OSError, ValueError):  # too long, or with a NUL in it
            pass
        return None

    async def serve(self, request):
        name = request.path.lstrip("/")
        if self.faults.manifest and name.endswith("/" + MANIFEST):
            name = name.removesuffix(MANIFEST) + self.faults.manifest
        path = self.find(REWRITTEN.get(name, name))
        if not path and name.endswith("/" + MANIFEST):
            # Nothing was packed yet: version 0 changes nothing on the device, and its start goes on.
            return web.Response(text='<Root version="0"/>\n', content_type="text/xml")
        if not path:
            return web.Response(status=404, text="There is no such file.\n")
        return await self.send(request, self.faults.through_cache(request.path_qs, path))

    async def send(self, request, path):
        with path.open("rb") as file:
            facts = os.fstat(file.fileno())  # the packer may have put another file in its place by now
            size, identity = facts.st_size, f"\"{facts.st_mtime_ns:x}-{facts.st_size:x}\""
            headers = {"ETag": identity, "Content-Type": "application/octet-stream"}
            if not self.faults.ignore_ranges:
                headers["Accept-Ranges"] = "bytes"
            if identity in request.headers.get("If-None-Match", ""):
                return web.Response(status=304, headers={"ETag": identity})
            start, end, status = 0, size, 200
            part = self.wanted_part(request, identity, size)
            if part:
                start, end, status = *part, 206
                if start >= size:
                    return web.Response(status=416, headers={"Content-Range": f"bytes */{size}", "ETag": identity})
                headers["Content-Range"] = f"bytes {start}-{end - 1}/{size}"
            response = web.StreamResponse(status=status, headers=headers)
            response.content_length = end - start
            try:
                await response.prepare(request)
                if request.method != "HEAD":
                    file.seek(start)
                    await self.write(request, response, file, end - start)
            except ConnectionError:
                pass  # the app went away; it comes back for the rest
            return response

    def wanted_part(self, request, identity, size):
        """Returns the first byte and the one after the last. The app asks for one byte more than there is."""
        wanted = re.fullmatch(r"bytes=(\d{1,18})-(\d{0,18})", request.headers.get("Range", ""))
        if not wanted or self.faults.ignore_ranges or request.headers.get("If-Range", identity) != identity:
            return None
        start, last = int(wanted[1]), int(wanted[2] or size)
        return (start, min(last + 1, size)) if start <= last else None

    async def write(self, request, response, file, left):
        cut, speed = self.faults.cut_after, self.faults.bytes_per_second
        block = BLOCK if not speed else max(1, min(BLOCK, speed // 20))
        begun, sent = time.monotonic(), 0
        while left > 0:
            piece = file.read(min(block, left, cut - sent if cut is not None else left))
            if not piece:
                break
            await response.write(piece)
            left -= len(piece)
            sent += len(piece)
            if speed:
                await asyncio.sleep(max(0, begun + sent / speed - time.monotonic()))
        if left > 0:
            await asyncio.sleep(0.05)  # what was written leaves before the connection breaks
            if request.transport:
                request.transport.abort()
