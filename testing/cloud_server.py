#!/usr/bin/env python3
"""A cloud server for tests: patients, their files, and who may see them, all in memory.

Prints its port and runs until its input closes. Users are a@clinic.test and b@clinic.test with the password "secret";
the login token "link" signs the first one in. POST /fault says what goes wrong with the next `count` requests whose
path begins with `path`: `delay` seconds, `cut` after that part of the answer (or of what is sent), `status`,
`body`, `redirect`. It replaces what was said before.
"""
import base64
import datetime
import hashlib
import json
import re
import sys
import threading
import time
import urllib.parse
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

USERS = {"a@clinic.test": {"id": 1, "name": "Dr. A", "legacyProductionCenterEnabled": True}, "b@clinic.test": {"id": 2, "name": "Dr. B"}}
lock = threading.RLock()
sessions, projects, faults, seen, listeners = {}, {}, [], [], []
portals = {"itero": False, "threeShape": False, "cases": [], "files": {}, "saved": []}  # who is signed in, what is there
library = {"catalogue": b"{}", "meshes": {}, "assets": {}, "reports": [], "logs": [], "centers": []}  # as a script fills it


def now():
    return datetime.datetime.utcnow().isoformat(timespec="microseconds") + "Z"


def user(name):
    return {"username": name, **USERS[name]}


def tell(kind, project, file=None, message=None):
    """What everybody who sees the project hears on his websocket."""
    for name, line in list(listeners):
        data = seen_by(project, name)
        if data:
            if message:
                data = message | {"mine": message["fromUser"] == USERS[name]["name"]}
            text = {"type": kind, "data": data, "projectId": project["id"], "projectFileId": file and file["id"]}
            text = json.dumps(text).encode()
            size = len(text)
            head = [size] if size < 126 else [126, *size.to_bytes(2, "big")] if size < 65536 else [127, *size.to_bytes(8, "big")]
            line.write(bytes([0x81, *head]) + text)
            line.flush()


class Refused(Exception):
    pass


def seen_by(project, name):
    """The project as this user may see it, or None."""
    mine = project["owner"] == name
    files = [f for f in project["files"].values() if mine or any(s["withUser"]["username"] == name for s in f["shares"])]
    if not mine and not files:
        return None
    share = next((s for f in files for s in f["shares"] if s["withUser"]["username"] == name), None)
    record = {k: project[k] for k in ("id", "name", "type", "patientData", "createDate", "changeDate")}
    if share and share["anonymized"]:
        record["patientData"] = {}
    unread = [m for m in project.get("chat", []) if m["id"] > project.get("read", {}).get(name, 0)]
    unread = [m for m in unread if m["fromUser"] != USERS[name]["name"]]
    record["unreadNotificationsPerChannel"] = {"CHAT": len(unread)}
    record.update(mine=mine, owner=user(project["owner"]), files=[], orders=project.get("orders", []))
    for f in files:
        record["files"].append({k: v for k, v in f.items() if k != "content"} | {"editable": mine or share["editable"]})
    return record


class Handler(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    disable_nagle_algorithm = True

    def log_message(self, *_):
        pass

    def form(self):
        length, kind = int(self.headers.get("Content-Length", 0)), self.headers.get("Content-Type", "")
        cut = self.fault and self.fault.get("cut")
        body = self.rfile.read(int(length * cut) if cut and self.command == "POST" else length)
        if len(body) < length:
            raise ConnectionAbortedError
        if "json" in kind:
            return {"": json.loads(body)}
        boundary = re.search('boundary="?([^";]+)', kind)
        values = {}
        for part in body.split(b"--" + boundary[1].encode())[1:-1] if boundary else []:
            head, _, content = part[2:-2].partition(b"\r\n\r\n")
            values[re.search(rb'name="([^"]*)"', head)[1].decode()] = content
        return {k: v if k == "file" else v.decode() for k, v in values.items()}

    def answer(self, content, status=200, headers=()):
        fault = self.fault or {}
        if not isinstance(content, bytes):
            content = json.dumps(content).encode()
        content = fault.get("body", "").encode() or content
        self.send_response(fault.get("status", status))
        for name, value in headers:
            self.send_header(name, value)
        if "redirect" in fault:
            self.send_header("Location", fault["redirect"])
        self.send_header("Content-Length", str(len(content)))
        self.end_headers()
        if "cut" in fault:
            self.wfile.write(content[: int(len(content) * fault["cut"])])
            raise ConnectionAbortedError
        self.wfile.write(content)

    def handle_request(self):
        address = urllib.parse.urlsplit(self.path)
        path = address.path.removeprefix("/api/").strip("/")
        with lock:
            self.fault = next((f for f in faults if path.startswith(f["path"])), None)
            if self.fault:
                self.fault["count"] -= 1
                if self.fault["count"] <= 0:
                    faults.remove(self.fault)
        if path == "notifierws":
            return self.notify()
        time.sleep((self.fault or {}).get("delay", 0))
        try:
            values = self.form() if self.command in ("POST", "PUT") else dict(urllib.parse.parse_qsl(address.query))
            if path == "fault":
                faults[:] = [{"count": 1, "path": ""} | values[""]] if values[""] else []
                return self.answer({})
            if path == "hangup":
                for _, line in listeners:
                    line.write(b"\x88\x00")  # an orderly end
                return self.answer({})
            if path == "seen":
                return self.answer(seen)
            seen.append({"path": path, "authorization": self.headers.get("Authorization")})
            token = (self.headers.get("Authorization") or "").removeprefix("Bearer ")
            if path == "session":
                return self.answer(self.open_session(values))
            if path.startswith("third-party") or path.endswith("/page"):
                result = self.portal(path, values, token)
                return self.answer(*result if isinstance(result, tuple) else (result,))
            if token not in sessions:
                return self.answer({"error": "no-session"}, 401)
            with lock:
                name = sessions.pop(token) if path == "session/close" else sessions[token]
                result = self.serve(path, values, name)
            self.answer(*result if isinstance(result, tuple) else (result,))
        except Refused as refused:
            self.answer({"error": str(refused)}, 409)
        except (ConnectionError, BrokenPipeError):
            self.close_connection = True

    do_GET = do_POST = do_PUT = do_DELETE = handle_request

    def portal(self, path, values, token):
        """The scanner makers' portals: signing in there is opening the page that the answer names."""
        address = f"http://127.0.0.1:{self.server.server_port}"
        maker = path.split("/")[0]
        if path.startswith("third-party"):
            if token != ("company" if "/order" in path or "practice" in path else "portal"):
                return {}, 401
            if path.endswith("related-accounts"):
                return {"Data": [{"AccountId": 42, "AccountName": "Clinic", "IsPaired": False}]}
            if path.endswith("pair-account"):
                return {"Data": {"CompanyId": 42, "OAuthResponse": {"access_token": "company"}}}
            if path.endswith("practice-configuration"):
                return {"Data": {"Doctors": [{"Id": 1, "Name": "Dr. A"}]}}
            if path.endswith("orders/practice"):
                offset, orders = int(values["Offset"]), portals["cases"]
                more = offset + 1 < len(orders)  # one on each page
                return {"Data": {"HasMore": more, "PageSize": 1, "Offset": offset, "Results": orders[offset : offset + 1]}}
            return (portals["files"][path.split("/")[-1]],)
        if path.endswith("/page"):
            portals[maker] = True
            return {}
        if path.endswith("/token") or path.endswith("/login"):
            portals[maker] &= self.command != "DELETE"
            page = f"{address}/api/{maker}/page"
            return {"isLoggedIn": portals[maker], "loggedIn": portals[maker], "accessToken": "portal", "loginUrl": page,
                    "apiBaseUrl": address}
        if path == "itero/savedOrders":
            if self.command == "POST":
                portals["saved"].append(json.loads(values["order"]))
            return portals["saved"]
        if path == "threeShape/cases":
            return {"Cases": portals["cases"] if values["page"] == "0" else [], "Count": len(portals["cases"])}
        file = portals["files"].get(path.split("/")[-1])
        return (file,) if file else ({}, 400)

    def notify(self):
        """Keeps the line open until the client leaves."""
        name = sessions.get((self.headers.get("Cookie") or "").removeprefix("sessionId="))
        key = self.headers.get("Sec-WebSocket-Key", "") + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"
        self.close_connection = True
        self.send_response(101 if name else 401)
        self.send_header("Upgrade", "websocket")
        self.send_header("Connection", "Upgrade")
        self.send_header("Sec-WebSocket-Accept", base64.b64encode(hashlib.sha1(key.encode()).digest()).decode())
        self.end_headers()
        if name:
            listeners.append((name, self.wfile))
            while self.rfile.read(1):
                pass
            listeners.remove((name, self.wfile))

    def open_session(self, values):
        name = "a@clinic.test" if values.get("login_token") == "link" else values.get("username")
        if name not in USERS or not (values.get("password") == "secret" or "login_token" in values):
            self.fault = {"status": 401}
            return {"error": "wrong-credentials"}
        token = f"token-{len(sessions)}-{time.time_ns()}"
        sessions[token] = name
        return {"sessionId": token, "user": user(name)}

    def serve(self, path, values, name):
        study, file_name = values.get("project_name"), values.get("file_name")
        if path == "session/close":
            return {}
        if path == "project/slim":
            visible = [p for p in (seen_by(p, name) for p in projects.values()) if p]
            size, page = int(values["items_per_page"]), int(values["page"])
            begin = (page - 1) * size
            return {"data": visible[begin : begin + size], "meta": {"count": len(visible), "pageSize": size, "offset": begin}}
        if whole := re.fullmatch(r"project/(\d+)/full", path):
            found = next((p for p in projects.values() if p["id"] == int(whole[1])), None)
            return found and seen_by(found, name) or ({"error": "not-found"}, 404)
        if path == "project/chat/readMessages":
            project = next(p for p in projects.values() if p["id"] == int(values["project_id"]))
            project.setdefault("read", {})[name] = int(values["max_read_id"])
            return {}
        if path == "project/share/knownUsers":
            return [user(n) for n in USERS if n != name]
        if path.startswith(("itero/", "threeShape/")):
            return self.portal(path, values, None)
        if path == "drillReport":
            library["reports"].append(values["file"])
            return {"reportUrl": "https://pages.test/report"}
        if path == "zazadaz/messageCount":
            return {"count": sum(len(p.get("orders", [])) for p in projects.values())}
        if path == "user/parameter":
            USERS[name][values["name"]] = {"true": True, "false": False}.get(values["value"], values["value"])
            return {}
        if path == "logs":
            library["logs"].append(values["text"])
            return {}
        if path == "stllib/getSTLCatalogue":
            return (library["catalogue"],)
        if path.startswith("stllib/stlFile/"):
            return (library["meshes"][int(path.split("/")[-1])],)
        if path == "presvia/productionCenter/list/fullInfo":
            return library["centers"]
        if path == "asset":
            return [{"name": name, "file": {"changeDate": f"version {len(content)}"}}
                    for name, content in library["assets"].items()]
        if path == "asset/file":
            return (library["assets"][values["name"]],)
        if path == "info/url":
            return {"url": f"https://pages.test/{values['']['kind']}"}
        if accepted := re.fullmatch(r"zazadaz/productionCenter/(\d+)/prescription/(\d+)/revision/(\d+)/accept", path):
            project = next(p for p in projects.values() for o in p.get("orders", []) if o["id"] == int(accepted[2]))
            project["orders"][0]["awaitUserConfirmation"] = False
            tell("PROJECT_UPDATED", project)
            return {}
        if path in ("project", "project/prescription") and study not in projects:
            if study.startswith("full"):
                raise Refused("too-many-patients")
            kind = values.get("project_type", "prescription")
            projects[study] = {"id": len(projects) + 1, "name": study, "type": kind, "owner": name,
                               "patientData": json.loads(values["patient_data"]), "createDate": now(), "changeDate": now(),
                               "files": {}}
            if path == "project/prescription":
                projects[study]["origin"] = (values["origin_project_name"], values["origin_project_file_name"])
                return {"success": True, "id": projects[study]["id"], "message": ""}
        project = projects.get(study)
        record = project and seen_by(project, name)
        if not record and not (project and path == "project"):
            return {"error": "not-found"}, 404
        if path == "project/remove":
            if project["owner"] == name:
                del projects[study]
            for f in project["files"].values():
                f["shares"] = [s for s in f["shares"] if s["withUser"]["username"] != name]
            for _, line in listeners:
                line.write(b'\x81\x1a{"type":"PROJECT_DELETED"}')
                line.flush()
            return {}
        if path == "project":
            patient = json.loads(values["patient_data"])
            if project["owner"] == name and project["patientData"] != patient:
                project["patientData"] = patient
                tell("PROJECT_UPDATED", project)
                record = seen_by(project, name)
            return record or {"id": project["id"], "name": study, "mine": False}
        file = project["files"].get(file_name)
        if path == "project/file" and self.command == "GET":
            return (file["content"],) if file else ({"error": "not-found"}, 404)
        if path == "project/file":
            if values["replaces"] not in ("*", file["file"]["changeDate"] if file else ""):
                raise Refused("changed-meanwhile")
            file = file or {"id": len(project["files"]) + 1, "name": file_name, "type": values["type"], "shares": []}
            file.update(content=values["file"], uploadedBy=user(name), metadata=json.loads(values["metadata"]))
            file["file"] = {"changeDate": now(), "size": len(values["file"])}
            project["files"][file_name] = file
            project["changeDate"] = now()
            tell("PROJECT_FILE_UPDATED", project, file)
            return {k: v for k, v in file.items() if k != "content"} | {"editable": True}
        if path in ("project/chat", "project/chat/media"):
            chat = project.setdefault("chat", [])
            if "text" in values:
                chat.append({"id": len(chat) + 1, "fromUser": USERS[name]["name"], "text": values["text"], "date": now(), "type": 0})
                tell("NEW_CHAT_MESSAGE", project, message=chat[-1])
            return chat
        if path == "project/file/remove":
            project["files"].pop(file_name, None)
            tell("PROJECT_FILE_DELETED", project)
            return {}
        if path == "project/setOwner":
            if project["owner"] != name or values["owner"] not in USERS:
                raise Refused("user-not-found" if project["owner"] == name else "not-yours")
            project["owner"] = values["owner"]
            tell("PROJECT_UPDATED", project)
            return {}
        if path == "project/file/setEditableAsPro":
            file["editableAsPro"] = values["editable"] == "true"
            return {}
        if path == "project/file/share":
            other = values["email"]
            refusal = ("user-not-found" if other not in USERS else "cant-share-with-self" if other == name
                       else "cant-share-with-owner" if other == project["owner"]
                       else "already-shared" if any(s["withUser"]["username"] == other for s in file["shares"]) else "")
            if refusal:
                raise Refused(refusal)
            file["shares"].append({"anonymized": values["anonymize"] == "true", "editable": values["editable"] == "true",
                                   "withUser": user(other), "date": now()})
            tell("PROJECT_UPDATED", project, file)
            return {}
        return {"error": "unknown"}, 404


def serve(port=0):
    """Starts a server on a thread of its own; its address is that of the API."""
    server = ThreadingHTTPServer(("127.0.0.1", port), Handler)
    server.daemon_threads = True
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return server, f"http://127.0.0.1:{server.server_port}/api/"


if __name__ == "__main__":
    print(serve()[0].server_port, flush=True)
    sys.stdin.read()
