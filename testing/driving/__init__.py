"""What a user does, one function each. They wait until the program is ready for them.

    press("btnApply", window="TMainForm")
    type("edtName", "Jane")
    file_dialog("/tmp/scan.stl")
    press("btnOpen")
    picture("opened")

A widget or QML item is named by its object name, or by `label`, the text on it; `kind` is its class, and `nth`
counts those that are alike. Places in it are fractions of its size. `window` is an object name, class or title.
"""

import time

from .program import Failure, open_dialog

__all__ = ["Failure", "choose", "close", "drag", "exists", "file_dialog", "find", "gone", "key", "menu", "picture"]
__all__ += ["play", "press", "row", "text", "type", "wait_for", "wheel", "windows"]

program = None  # set by the command that runs the script
PATIENCE = 10.0
_answers = []

MOVE, PRESS, RELEASE, KEY, WHEEL = 1, 2, 3, 5, 6
KEYS = dict(Escape=0, Tab=1, Backspace=3, Return=4, Enter=5, Insert=6, Delete=7, Home=0x10, End=0x11, Left=0x12)
KEYS |= dict(Up=0x13, Right=0x14, Down=0x15, PageUp=0x16, PageDown=0x17, **{f"F{i}": 0x2F + i for i in range(1, 13)})


# What there is.


def windows():
    """The open windows, each with its widgets."""
    return program.widgets()["windows"]


def _search(state, name, window, label, kind, nth):
    found = [
        {**widget, "window": one}
        for one in sorted(state["windows"], key=lambda one: not (one["popup"] or one["modal"]))
        if window in (None, one["name"], one["class"], one["title"])
        for widget in [one, *one["widgets"]]
        if name in (None, widget["name"]) and label in (None, widget["text"]) and kind in (None, widget["class"])
    ]
    return found[nth] if nth < len(found) else None


def exists(name=None, window=None, label=None, kind=None, nth=0):
    """The widget as it is now, with its text and state, or None."""
    return _search(program.widgets(), name, window, label, kind, nth)


def find(name=None, window=None, label=None, kind=None, nth=0, enabled=True, says=None, patience=PATIENCE):
    """Waits for a widget that can be used, and while a job runs."""
    end = time.monotonic() + patience
    last = end + program.limit
    while True:
        state = program.widgets()
        widget = _search(state, name, window, label, kind, nth)
        behind = enabled and not (widget and (widget["window"]["modal"] or widget["window"]["popup"]))
        dialog = behind and open_dialog(state)
        if widget and not dialog and (widget["enabled"] or not enabled) and says in (None, widget["text"]):
            return widget
        if state["jobs"] and time.monotonic() < last:
            end = time.monotonic() + patience
        elif time.monotonic() > end:
            raise Failure(_why_not(name or label or kind or window, state, widget, dialog, says))
        time.sleep(0.02)


def _why_not(wanted, state, widget, dialog, says):
    if dialog:
        return f"{wanted} can't be used{dialog}"
    if widget:
        return f"{wanted} says {widget['text']!r}" if widget["enabled"] or says else f"{wanted} is disabled"
    there = [f"{wanted} isn't there. There are"]
    for one in state["windows"]:
        names = sorted({widget["name"] or repr(widget["text"]) for widget in one["widgets"]})
        there.append(f"  in {one['name'] or one['class']}: {', '.join(names)}")
    return "\n".join(there)


wait_for = find


def gone(name=None, window=None, patience=PATIENCE, **which):
    """Waits until a widget or window isn't there any more."""
    end = time.monotonic() + patience
    last = end + program.limit
    while exists(name, window, **which):
        state = program.widgets()
        if state["jobs"] and time.monotonic() < last:
            end = time.monotonic() + patience
        elif time.monotonic() > end:
            raise Failure(f"{name or window or which} is still there{open_dialog(state)}")
        time.sleep(0.02)


def text(name=None, window=None, **which):
    return find(name, window, enabled=False, **which)["text"]


# What the user does.


def _entry(event, widget, **more):
    """One recorded event."""
    window = widget["window"]
    entry = {"e": event, "tl": {"o": window["name"], "c": window["class"]}, **more}
    entry |= {"lm": window["modal"], "lp": window["popup"]}
    if widget.get("qml"):
        entry["w"] = {"o": widget["name"]} if widget["name"] else {"tx": widget["text"]}
    elif "path" in widget:
        entry["w"] = {"o": widget["name"]} if widget["name"] else {"c": widget["class"]}
        entry["w"]["p"] = [{"si": index} for index in widget["path"]]
    return entry


def _play(*entries):
    answers = list(_answers)
    _answers.clear()
    program.play(entries, answers)


def _click(widget, at, button="L", keys="", double=False, **more):
    place = {"ntx": at[0], "nty": at[1], **more}
    release = _entry(RELEASE, widget, d=button + keys, f=True, **place)
    clicks = [_entry(MOVE, widget, d=keys, **place)]
    clicks += [_entry(PRESS, widget, d=button + keys, d1=button, **place), release]
    if double:
        clicks += [_entry(PRESS, widget, d=button + keys + "double", d1=button, **place), release]
    return clicks


def press(name=None, window=None, at=(0.5, 0.5), button="L", keys="", double=False, **which):
    """Clicks. `button` is L, M or R; `keys` are held, as in "shiftctrl"."""
    _play(*_click(find(name, window, **which), at, button, keys, double))


def drag(name=None, start=(0.3, 0.5), end=(0.7, 0.5), window=None, button="L", keys="", steps=8, **which):
    widget = find(name, window, **which)

    def at(part, event, changed, held):
        x, y = (a + (b - a) * part / steps for a, b in zip(start, end))
        return _entry(event, widget, d=changed + keys, d1=held, ntx=x, nty=y)

    moves = [at(part, MOVE, "", button) for part in range(1, steps + 1)]
    _play(at(0, MOVE, "", ""), at(0, PRESS, button, button), *moves, at(steps, RELEASE, button, ""))


def wheel(name=None, notches=1, window=None, at=(0.5, 0.5), keys="", **which):
    """Turns the wheel, away from the user when `notches` is above 0."""
    delta = 120 if notches > 0 else -120
    _play(*[_entry(WHEEL, find(name, window, **which), a=delta, d=keys, ntx=at[0], nty=at[1])] * abs(notches))


def key(keys, name=None, window=None, **which):
    """Presses a key, as in "Return" or "ctrl+S", in a widget or where the focus is."""
    *modifiers, last = keys.split("+")
    if name or which:
        widget = find(name, window, **which)
    else:
        front = find(window=window)["window"]
        focus = next((one for one in front["widgets"] if one.get("focus")), front)
        widget = {**focus, "window": front}
    letter = {"Return": "\r", "Enter": "\r", "Tab": "\t"}.get(last, "" if modifiers or last in KEYS else last)
    code = 0x01000000 + KEYS[last] if last in KEYS else _code(last)
    _play(_entry(KEY, widget, a=code, d="".join(modifiers), d1=letter, f=True))


def _code(letter):
    """Of its key. Some letters have no capital one."""
    return ord(letter.upper() if len(letter.upper()) == 1 else letter)


def type(name, content, window=None, **which):
    """Replaces the text of a field."""
    widget = find(name, window, **which)
    typed = [dict(a=ord("A"), d="ctrl"), dict(a=0x01000000 + KEYS["Delete"])]
    typed += [dict(a=_code(letter), d1=letter) for letter in content]
    clicks = _click(widget, (0.5, 0.5)) if widget.get("qml") else []
    _play(*clicks, *(_entry(KEY, widget, f=True, **one) for one in typed))


def _take(entry):
    """Goes to an entry of the open list or menu and clicks it."""
    popup = {"lp": True, "pt": entry}
    return [{"e": MOVE, **popup}, {"e": PRESS, "d": "L", "d1": "L", **popup}, {"e": RELEASE, "d": "L", **popup}]


def choose(name, entry, window=None, **which):
    """Opens a combo box's list and takes the entry with this text."""
    _play(*_click(find(name, window, **which), (0.5, 0.5)), *_take({"mt": entry}))


def menu(entry, name=None, window=None, button="L", at=(0.5, 0.5), **which):
    """Takes an entry of the open menu, or of the one that a press on a widget opens; "Export > As STL" one below another."""
    opening = _click(find(name, window, **which), at, button) if name or which else []
    if not opening and not any(one["popup"] for one in windows()):
        raise Failure(f"no menu is open to take {entry} from")
    first, *deeper = entry.split(" > ")
    _play(*opening, *_take({"mat": first}))
    for depth, each in enumerate(deeper, 2):
        end = time.monotonic() + PATIENCE
        while sum(one["popup"] for one in windows()) < depth and time.monotonic() < end:
            time.sleep(0.02)
        _play(*_take({"mat": each}))


def row(name, entry, window=None, button="L", double=False, **which):
    """Clicks the row of a list, table or tree that shows this text."""
    _play(*_click(find(name, window, **which), (0.5, 0.5), button, "", double, pt={"mt": entry}))


def file_dialog(*paths, cancel=False):
    """Answers the next file dialog, which isn't shown: what to open, or where to save."""
    _answers.append({"mode": "any", "canceled": cancel, "files": [{"relativePath": str(path)} for path in paths]})


def play(path):
    """Replays a recorded file."""
    program.replay(path)


def close(window):
    """Asks a window to close, as its frame does."""
    one = find(window=window, enabled=False)["window"]
    answer = program.ask("close", one["name"] or one["class"])
    if answer != "OK":
        raise Failure(answer)


# What it looks like.


def picture(name):
    """Saves what the screen shows, once it has come to rest, and returns the file's path."""
    return program.save_picture(name)
