"""Two clinics share a plan, both change it, and no change is lost. Each has a home of its own; one server knows both."""
import os
import sys
from pathlib import Path

import cloud_server
import driving
from driving import *
from driving.program import Program
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()
SECRETS = ("secret", "token-", "Phantom")


def settings():
    return next(Path(os.environ["HOME"]).rglob("options.ini"))


def move_to(home):
    """Ends the program and starts it on another computer, where it knows the server."""
    old = driving.program
    old.end()
    os.environ["HOME"] = str(home)
    home.mkdir(exist_ok=True)
    if not any(home.rglob("options.ini")):
        first = Program(old.process.args[:-1], old.pictures)
        driving.program = first
        wait_for("settingsButton")
        first.end()
    text = settings().read_text()
    if ADDRESS not in text:
        settings().write_text(text + f"\n[Cloud]\nCloudServerName={ADDRESS}\n")
    driving.program = Program(old.process.args[:-1], old.pictures)


def sign_in(user):
    menu("Login", "accountButton")
    type("cmbUsername", user)
    type("passwordLineEdit", "secret")
    press("btnLoginLogout")
    gone("loginform")


def plans():
    return cloud_server.projects and next(iter(cloud_server.projects.values()))["files"]


assert not exists("accountButton"), "without a server there is no cloud"
a, b = Path.home() / "a", Path.home() / "b"
move_to(a)
open_study()
save_project("Plan")
leave()
picture("cloud-1-signed-out")
sign_in("a@clinic.test")
press(label="Projects")
press("uploadButton")
wait_for("shareButton", patience=LOAD)
picture("cloud-2-uploaded")
assert "Plan.zip" in plans()
press("shareButton")
type("lineeditEmail", "b@clinic.test")
type("textEditMessage", "Please look at this")
picture("cloud-3-share")
press("agreementSwitcher")
press("btnOk", window="projectsharedialog")
gone("projectsharedialog")

move_to(b)
sign_in("b@clinic.test")
press("downloadButton", patience=LOAD)
wait_for("shareButton", patience=LOAD)
picture("cloud-4-fetched")
