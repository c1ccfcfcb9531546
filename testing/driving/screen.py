"""Pictures of an X screen, taken from outside the program."""
import os
import re
import socket
import struct
import time
import zlib


class Screen:
    """The local display that DISPLAY names, as one without access control."""

    def __init__(self):
        number = re.search(r":(\d+)", os.environ.get("DISPLAY", ""))
        if not number:
            raise OSError("no local display")
        self.socket = socket.socket(socket.AF_UNIX)
        self.socket.connect(f"/tmp/.X11-unix/X{number[1]}")
        self.socket.sendall(struct.pack("<BxHHHHxx", ord("l"), 11, 0, 0, 0))
        accepted, length = struct.unpack("<B5xH", self._read(8))
        setup = self._read(4 * length)
        if accepted != 1:
            raise OSError("the display refuses: " + setup.decode("latin-1", "replace").strip("\0"))
        vendor, formats = struct.unpack_from("<H3xB", setup, 16)
        screen = 32 + (vendor + 3) // 4 * 4 + 8 * formats
        self.root, self.width, self.height = struct.unpack_from("<I16xHH", setup, screen)

    def _read(self, size):
        data = bytearray()
        while len(data) < size:
            part = self.socket.recv(min(size - len(data), 1 << 20))
            if not part:
                raise OSError("the display has gone")
            data += part
        return data

    def grab(self):
        self.socket.sendall(struct.pack("<BBHIhhHHI", 73, 2, 5, self.root, 0, 0, self.width, self.height, 0xFFFFFFFF))
        while True:
            kind, length = struct.unpack("<B3xI24x", self._read(32))
            if kind == 1:
                return bytes(self._read(4 * length))
            if kind == 0:
                raise OSError("the display gives no picture")

    def settled(self, until_idle, rest=0.55, most=10.0):
        """The picture once it hasn't changed for a while; views draw better when the hand rests."""
        end, last = time.monotonic() + most, self.grab()
        still = time.monotonic()
        while time.monotonic() < min(end, still + rest):
            time.sleep(0.05)
            until_idle()
            now = self.grab()
            if now != last:
                last, still = now, time.monotonic()
        return last

    def save(self, picture, path):
        colours = bytearray(3 * self.width * self.height)
        for channel in range(3):
            colours[channel::3] = picture[2 - channel :: 4]
        row = 3 * self.width
        lines = b"".join(b"\0" + colours[i : i + row] for i in range(0, len(colours), row))
        chunks = [
            (b"IHDR", struct.pack(">IIBBBBB", self.width, self.height, 8, 2, 0, 0, 0)),
            (b"IDAT", zlib.compress(lines, 3)),
            (b"IEND", b""),
        ]
        with open(path, "wb") as file:
            file.write(b"\x89PNG\r\n\x1a\n")
            for kind, data in chunks:
                file.write(struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data)))
