"""What roads need that lead to the cloud's test server."""
import os

import driving
from driving import *

from .program import Program

__all__ = ["sign_in", "start_at"]


def start_at(home, address):
    """Ends the program and starts it on another computer, whose settings name the server."""
    old = driving.program
    old.end()
    os.environ["HOME"] = str(home)
    if not home.exists():
        home.mkdir()
        driving.program = Program(old.process.args[:-1], old.pictures)
        wait_for("settingsButton")
        driving.program.end()
        settings = next(home.rglob("options.ini"))
        settings.write_text(settings.read_text() + f"\n[Cloud]\nCloudServerName={address}\n")
    driving.program = Program(old.process.args[:-1], old.pictures)


def sign_in(user):
    menu("Login", "accountButton")
    type("cmbUsername", user)
    type("passwordLineEdit", "secret")
    press("btnLoginLogout")
    gone("loginform")
