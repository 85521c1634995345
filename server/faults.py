"""What the server does wrong on request, so that an app can be tested against trouble."""
import asyncio
import pathlib

SERVICES = ("/ws", "/srv/", "/log/")


class Faults:
    def __init__(self):
        self.clear()

    def clear(self):
        self.rules = []  # (what, message or None for all, value, how often still)
        self.hanging = False
        self.status = None  # (status, part of the path, how often still)
        self.ignore_ranges = False
        self.cut_after = None
        self.bytes_per_second = None
        self.manifest = None
        self.cached = None  # open files, by the address that was asked for

    def add(self, what, number, value, times):
        self.rules.append([what, number, value, times])

    def take(self, what, number):
        """Returns the value of the first rule for this message, and uses it up by one."""
        for rule in self.rules:
            if rule[0] == what and rule[1] in (None, number):
                rule[3] -= 1
                if rule[3] == 0:
                    self.rules.remove(rule)
                return rule[2]
        return None

    def take_status(self, path):
        """Without a part of a path only the content fails, and the app still finds its server."""
        if not self.status or self.status[1] not in path or not self.status[1] and path.startswith(SERVICES):
            return None
        status, part, times = self.status
        self.status = (status, part, times - 1) if times != 1 else None
        return status

    def through_cache(self, address, path):
        """Each edition puts other files in place of the last one's, which stay as they were for who has them open."""
        if self.cached is None:
            return path
        if address not in self.cached:
            self.cached[address] = path.open("rb")
        return pathlib.Path(f"/proc/self/fd/{self.cached[address].fileno()}")

    async def wait_if_hanging(self):
        while self.hanging:
            await asyncio.sleep(0.05)
