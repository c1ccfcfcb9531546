"""A recorder of jaw movements, which has followed the phantom's lower jaw."""
import json
import math
from pathlib import Path

from .crowns import PATIENT
from .measures import triangles
from .studies import phantom

__all__ = ["BITE", "corners", "moved", "record"]

BITE = [*PATIENT, "--opening", "0"]
STEPS = 40
hinge = None  # set by the recording


def corners(name):
    return {corner for triangle in triangles(Path.home() / name) for corner in triangle}


def moved(place, move, part):
    """The place on the lower jaw after that part of the movement: by how many degrees it opens, and how far it slides."""
    degrees, way = move
    turn = math.radians(degrees * part)
    y, z = place[1] - hinge[1], place[2] - hinge[2]
    y, z = y * math.cos(turn) - z * math.sin(turn), y * math.sin(turn) + z * math.cos(turn)
    return place[0] + way[0] * part, hinge[1] + y + way[1] * part, hinge[2] + z + way[2] * part


def record(moves):
    """Writes lower.stl, upper.stl and jaw.json into the home folder."""
    global hinge
    home = Path.home()
    for jaw in ("lower", "upper"):
        phantom("scan", home / f"{jaw}.stl", "--jaw", jaw, "--triangles", "100000", *BITE)
    teeth = corners("lower.stl")
    front, top = min(y for _, y, _ in teeth), max(z for _, _, z in teeth)
    hinge = 0, front + 95, top + 45
    marks = (55, *hinge[1:]), (0, front, top), (-55, *hinge[1:])

    def written(place):
        return dict(zip("xyz", place))

    def track(mark, move):
        return {"quants": {"quant": [written(moved(mark, move, i / STEPS)) for i in range(STEPS + 1)]}}

    movements = [
        {"id": name, "type": name, "tracks": {"track": [track(mark, move) for mark in marks]}}
        for name, move in moves.items()
    ]
    rest = {f"mark_{number}": written(mark) for number, mark in enumerate(marks)}
    content = {"movements": {"movement": movements}, "upper_position": {"points": rest}}
    (home / "jaw.json").write_text(json.dumps(content))
