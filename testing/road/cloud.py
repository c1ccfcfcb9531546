"""Two clinics share a plan, both change it, and no change is lost. Each has a home of its own; one server knows both."""
import base64
import io
import re
import time
import zipfile
from pathlib import Path

import cloud_server
import driving
from driving import *
from driving.cloud import *
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()


def start(home):
    start_at(home, ADDRESS)


def traces(study):
    """What the cloud's copy tells of the patient: by its records, names and bytes, also those in archives."""
    texts = [repr(study).encode()]
    for file in study["files"].values():
        texts.append(file["content"])
        if file["name"].endswith(".zip"):
            archive = zipfile.ZipFile(io.BytesIO(file["content"]))
            texts += [name.encode() + archive.read(name) for name in archive.namelist()]
    texts += [base64.b64decode(value) for text in list(texts) for value in re.findall(rb'base64=([\w+/=]+)"', text)]
    return [word for word in (b"meierling", b"pid77123", b"19720604") if any(word in text.lower() for text in texts)]


def share(title, anonymously=False):
    type("lineeditEmail", "b@clinic.test")
    type("textEditMessage", "Please look at this")
    if anonymously:
        press("checkboxAnon")
    press("agreementSwitcher")
    picture(title)
    press("btnOk", window="projectsharedialog")
    gone("projectsharedialog", patience=LOAD)
    press("okButton", window="showWarningDialog", patience=LOAD)


def change_plan():
    """Saves it with another panoramic curve."""
    open_project()
    draw_lower_arch()
    save_project("Plan")
    leave()


assert not exists("accountButton"), "without a server there is no cloud"
a, b = Path.home() / "a", Path.home() / "b"
start(a)
open_study("--name", "Meierling^Anna", "--id", "PID77123")
save_project("Plan")
leave()
picture("cloud-1-signed-out")
sign_in("a@clinic.test")
press(label="Projects")
press("uploadButton")
wait_for("shareButton", patience=LOAD)
picture("cloud-2-uploaded")
press("shareButton")
share("cloud-3-share")

(study,) = cloud_server.projects.values()
smile = Path(driving.program.pictures, "cloud-3-share.png").read_bytes()
study["files"]["smile.png"] = {**study["files"]["Plan.zip"], "name": "smile.png", "type": "image", "content": smile,
                               "file": {"changeDate": "1", "size": len(smile)}}
start(b)
sign_in("b@clinic.test")
press(label="Pictures (1)")
picture("cloud-4-picture")
press(label="Projects (1)")
press("downloadButton", patience=LOAD)
wait_for("shareButton", patience=LOAD)
picture("cloud-5-fetched")

press("chatButton")
type("messageText", "Is 36 free?")
press("sendButton")
wait_for("messageText", says="", patience=LOAD)
assert [message["text"] for study in cloud_server.projects.values() for message in study["chat"]] == ["Is 36 free?"]
picture("cloud-chat")
press("closeButton", window="chatDialog")

change_plan()
picture("cloud-6-changed")
wait_for("uploadButton", patience=LOAD)

start(a)
sign_in("a@clinic.test")
wait_for("chatButton", says="Chat (1)")
wait_for("accountButton", label="Dr. A (1)")
press("chatButton")
picture("cloud-read")
press("closeButton", window="chatDialog")
wait_for("chatButton", says="Chat")
assert study["read"] == {"b@clinic.test": 1, "a@clinic.test": 1}
change_plan()
press("uploadButton", patience=LOAD)
wait_for("shareButton", patience=LOAD)

start(b)
sign_in("b@clinic.test")
wait_for("downloadButton", patience=LOAD)
time.sleep(1)  # for the picture of the other version
picture("cloud-7-newer")
press("downloadButton", patience=LOAD)
wait_for("uploadButton", patience=LOAD)
picture("cloud-7-both")

names = {path.name for path in b.rglob("Plan*.mobile*")}
assert len(names) == 2, names
for log in [*a.rglob("log*.txt"), *b.rglob("log*.txt")]:
    content = log.read_text(errors="replace")
    for word in ("secret", "clinic.test", *cloud_server.sessions):
        assert word not in content, f"{log} tells {word}"

(shared,) = cloud_server.projects.values()
assert traces(shared)
start(a)
sign_in("a@clinic.test")
press("studyToolsButton")
press(label="Share patient")
share("cloud-8-anonymous", anonymously=True)
_, copy = cloud_server.projects.values()
assert len(copy["files"]) == 3 and not traces(copy), traces(copy)
press(label="Extra")
press(label="Share with third party")
type("projectNameLbl", "b@clinic.test")
press(label="OK")
wait_for(label="Meierling Anna [for b@clinic.test]", patience=LOAD)
picture("cloud-9-third-party")

# The cloud hears who the patient is by now, and lets go of him when the user says so.
press("studyToolsButton")
press(label="Edit")
type("note", "Second opinion")
press("okButton", window="TEditStudyDialog")
wait_for(label="Meierling Anna")
for _ in range(100):
    if shared["patientData"]["extra"].get("description") == "Second opinion":
        break
    time.sleep(0.1)
assert shared["patientData"]["extra"]["patientID"] == "PID77123" and shared["patientData"]["extra"]["description"]
press("deleteStudyButton")
picture("cloud-10-delete")
press(label="Cloud", window="showWarningDialog")
wait_for("uploadButton", patience=LOAD)
assert shared["name"] not in cloud_server.projects
picture("cloud-11-deleted")
