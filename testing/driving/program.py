"""The running program, reached over its local port."""
import json
import os
import re
import signal
import socket
import struct
import subprocess
import tempfile
import time

from .screen import Screen


class Failure(Exception):
    """The program didn't do what the script expects."""


def open_dialog(state):
    for one in state["windows"]:
        if one["modal"]:
            texts = " | ".join(widget["text"] for widget in one["widgets"] if widget["text"])
            return f"; the dialog {one['name'] or one['class']} is open: {texts}"
    return ""


class Program:
    limit = 120.0  # seconds for one step: a job that asks something would wait for ever

    def __init__(self, command, pictures):
        self.pictures = pictures
        os.makedirs(pictures, exist_ok=True)
        try:
            self.screen = Screen()
        except OSError as error:
            print(f"There will be no pictures: {error}")
            self.screen = None
        self.last_picture = None
        self.folder = tempfile.TemporaryDirectory()
        with socket.socket() as free:
            free.bind(("127.0.0.1", 0))
            port = free.getsockname()[1]
        self.process = subprocess.Popen([*command, f"--port={port}"])
        self.socket = self._connect(port)
        self.answered = b""
        self._begin()

    def _connect(self, port):
        end = time.monotonic() + 60
        while time.monotonic() < end:
            self._check_running("while it started")
            try:
                return socket.create_connection(("127.0.0.1", port))
            except OSError:
                time.sleep(0.02)
        raise Failure("the program doesn't listen after a minute")

    def _begin(self):
        """Starts a replay that waits for the script's steps."""
        path = os.path.join(self.folder.name, "script.json")
        with open(path, "w") as file:
            json.dump({"v": 6, "tl": [{"e": 7}]}, file)
        for request, body in (("load", path), ("play", "")):
            answer = self.ask(request, body)
            if answer != "OK":
                raise Failure(f"{request}: {answer}")

    def _check_running(self, when):
        try:
            status = self.process.wait(0)
        except subprocess.TimeoutExpired:
            return
        reason = f"crashed ({signal.Signals(-status).name})" if status < 0 else f"ended with {status}"
        raise Failure(f"the program {reason} {when}")

    def ask(self, request, body="", limit=None):
        """Sends a request and returns its answer."""
        name, body = request.encode(), body.encode()
        limit = limit or self.limit
        self.socket.settimeout(limit)
        try:
            self.socket.sendall(struct.pack(">ii", len(name), len(body)) + name + body)
            part = answer = self.socket.recv(1 << 20)
            while request == "widgets" and part and not part.endswith(b"\n"):
                part = self.socket.recv(1 << 20)
                answer = part and answer + part
        except TimeoutError:
            dialog = open_dialog(json.loads(self.ask("widgets", limit=10))) if request == "append" else ""
            raise Failure(f"{request} isn't over after {limit:.0f} s{dialog}") from None
        except OSError:
            answer = b""
        if answer:
            return answer.decode()
        try:
            self.process.wait(10)  # a crash report takes a moment
        except subprocess.TimeoutExpired:
            raise Failure("the program doesn't answer any more") from None
        self._check_running(f"during {request}")

    def play(self, entries, answers=()):
        """Replays some entries and returns when the program has taken them."""
        if self.screen:
            self.last_picture = self.screen.grab()
        recording = {"v": 6, "tl": [*entries, {"e": 7}], "fd": list(answers)}
        answer = self.ask("append", json.dumps(recording))
        if answer != "OK":
            self._begin()
            raise Failure(re.sub(r"^FAIL (\d+ event \d+: )?", "", answer))

    def replay(self, path):
        """Plays a recorded file from its beginning to its end."""
        for request, body in (("load", os.path.abspath(path)), ("play", "")):
            answer = self.ask(request, body)
            if answer != "OK":
                raise Failure(f"{request}: {answer}")
        while (answer := self.ask("finished")) != "OK":
            if answer.startswith("FAIL"):
                raise Failure(answer.removeprefix("FAIL "))
            time.sleep(0.05)

    def widgets(self):
        return json.loads(self.ask("widgets"))

    def save_picture(self, name):
        """Pictures the screen; after a crash, as it was before the last step."""
        if not self.screen:
            return None
        path = os.path.join(self.pictures, name + ".png")
        try:
            picture = self.screen.settled(lambda: self.ask("ping", limit=10))
        except Failure:
            ended = self.process.poll() is not None
            picture = ended and self.last_picture or self.screen.grab()
        self.screen.save(picture, path)
        return path

    def end(self):
        """Closes every window, without saving what is open, and expects a clean end."""
        from . import press

        end = time.monotonic() + 20
        while self.process.poll() is None and time.monotonic() < end:
            try:
                windows = [w for w in self.widgets()["windows"] if not w["popup"]]
                if any(w["modal"] and one["text"] == "No" for w in windows for one in w["widgets"]):
                    press(label="No")  # to close the question would mean to stay
                    continue
                for window in [w for w in windows if w["modal"]][:1] or windows[-1:]:
                    self.ask("close", window["name"] or window["class"])
            except Failure:
                break
            time.sleep(0.1)
        try:
            status = self.process.wait(max(1, end - time.monotonic()))
        except subprocess.TimeoutExpired:
            raise Failure("the program doesn't end when its windows are closed") from None
        if status:
            self._check_running("when its windows were closed")

    def kill(self):
        if self.process.poll() is None:
            self.process.kill()
            self.process.wait()
        self.folder.cleanup()
