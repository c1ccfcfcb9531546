"""A plan is ordered at a production centre, which changes it; those who see the patient write about it."""
import json
from pathlib import Path

import cloud_server
import driving
from driving import *
from driving.cloud import *
from driving.studies import *

SERVER, ADDRESS = cloud_server.serve()
MAIL = "center@lab.test"
cloud_server.USERS[MAIL] = {"id": 3, "name": "Laboratory"}
cloud_server.library["centers"] = [{"id": 2, "displayString": "Laboratory", "workflows": [
    {"statuses": [{"id": 7, "jsonData": json.dumps({"color": "#e0a030"})}]}]}]
home = Path.home() / "a"


def files(kind):
    return {name: file for study in cloud_server.projects.values() if study["type"] == kind
            for name, file in study["files"].items()}


start_at(home, ADDRESS)
settings = next(home.rglob("options.ini"))
driving.program.end()
more = f"ProductionCenterEmail={MAIL}\nUploadLogs=1\nCloudServerName="
settings.write_text(settings.read_text().replace("CloudServerName=", more, 1))
start_at(home, ADDRESS)
open_study("--name", "Meierling^Anna", "--id", "PID77123")
save_project("Plan")
leave()
sign_in("a@clinic.test")
press(label="Projects")

cloud_server.faults.append({"path": "project/file", "count": 1, "status": 500})
for text in "The server has refused this (500).", "Attachments uploaded successfully, but the portal could not be opened":
    press(label="Extra")
    press(label="Send Project to ZazAdaz")
    shown = [widget["text"] for widget in find("okButton", "showWarningDialog", patience=LOAD)["window"]["widgets"]]
    assert any(one.startswith(text) for one in shown), shown  # there is no web browser here
    press("okButton", window="showWarningDialog")
(order,) = (study for study in cloud_server.projects.values() if study["type"] == "prescription")
assert order["files"]["Plan.zip"]["type"] == "project" and order["origin"][1] == "Plan"

revision = order["files"]["Plan.zip"]["id"]
order["orders"] = [{"id": 5, "projectId": order["id"], "projectName": order["name"], "productionCenterId": 2,
                    "originProjectReference": order["origin"][0], "originProjectFileReference": "Plan",
                    "status": "Waiting", "statusId": 7, "step": "Design", "awaitUserConfirmation": True, "revisionPfId": revision}]
cloud_server.tell("PROJECT_UPDATED", order)
wait_for(label="Waiting Design")
picture("orders-1-waiting")

# The order's copy stands under the same patient.
study = order["origin"][0]
wait_for(label="Projects (2)")
press("uploadButton")
wait_for("shareButton", patience=LOAD)
press("shareButton")
press("btnShareProd")
type("textEditMessage", "As discussed")
press("agreementSwitcher")
picture("orders-2-share")
press("btnOk", window="projectsharedialog")
press(label="View", patience=LOAD)
picture("orders-3-liability")
press(label="Accept")
press(label="OK", window="showWarningDialog", patience=LOAD)
wait_for("shareButton", patience=LOAD)
sent = cloud_server.projects[study]["files"]
assert sent["Plan_liability.pdf"]["content"].startswith(b"%PDF")
assert [share["withUser"]["username"] for share in sent["Plan.zip"]["shares"]] == [MAIL]

shot = Path(driving.program.pictures, "orders-1-waiting.png")
file_dialog(shot)
press("chatButton")
press("attachButton")
type("messageText", "Like this?")
press("sendButton")
wait_for("messageText", says="", patience=LOAD)
picture("orders-4-chat")
press("closeButton", window="chatDialog")
(message,) = cloud_server.projects[study]["chat"]
assert json.loads(message["text"]) == {"text": "Like this?", "imageName": shot.name}
assert sent[shot.name]["type"] == "image"

message["type"] = 1
menu("Notifications", "accountButton")
picture("orders-5-notifications")
press("closeButton", window="notificationsDialog")

press(label="Extra", patience=LOAD)
press(label="Accept revision")
press("okButton", window="showWarningDialog")
press("okButton", window="showWarningDialog", says="OK", patience=LOAD)
assert not order["orders"][0]["awaitUserConfirmation"]
picture("orders-6-accepted")

# What belongs to the centre is only looked at.
press("downloadButton")
wait_for(label="Open", nth=1, patience=LOAD)
picture("orders-6-fetched")
press(label="Open")
find("okButton", "showWarningDialog", patience=LOAD)
picture("orders-7-read-only")
press("okButton", window="showWarningDialog")
wait_for("frmMainForm", patience=LOAD)
press("saveProjectButton")
press("okButton", window="saveProjectNameDialog")
shown = find("okButton", "showWarningDialog")["window"]["widgets"]
assert any("read-only" in widget["text"] for widget in shown), shown
press("okButton", window="showWarningDialog")
leave()

# Once it lets the user work on, saving in the planner sends the project back.
order["orders"][0]["allowsUserEditing"] = True
cloud_server.tell("PROJECT_UPDATED", order)
before = order["files"]["Plan.zip"]["file"]["changeDate"]
press(label="Open", patience=LOAD)
wait_for("frmMainForm", patience=LOAD)
press("saveProjectButton")
picture("orders-8-save")
press("okButton", window="saveProjectNameDialog")
press("okButton", window="showWarningDialog")
gone("saveProjectNameDialog", patience=LOAD)
wait_for("saveProjectButton", patience=LOAD)
assert order["files"]["Plan.zip"]["file"]["changeDate"] > before
assert order["files"]["Plan.zip"]["metadata"]["erp"]["project"]["zazadazId"].startswith(order["name"])
leave()
