/*
 * Makes the windows of a thread, keeps them by handle, and turns user input, invalid windows and
 * timers into messages. Take asks for input, then painting, then timers, and shows the message to
 * the hooks; Dispatch delivers it. All three kinds are numbered by threads::NextArrival, so a
 * caller's `end` leaves what came later for another turn. A message sent may destroy windows, so
 * the lists hold handles that are looked up again, and a shared_ptr keeps an object while it is in
 * use. Touch only lists a window for the screen; BeforeSleep passes the list on.
 */
#include "platform/window/Desktop.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/window/Bars.h"
#include "platform/window/Hosting.h"
#include "platform/window/Lists.h"
#include "platform/window/Panes.h"
#include "platform/window/PlainScreen.h"
#include "platform/window/WindowImpl.h"

namespace window {

namespace {

// Messages of the queue's own, which go to no window.
constexpr uint32_t kUserAction = 0x10000;

using Maker = std::shared_ptr<Window> (*)();

template <class Class>
std::shared_ptr<Window> MakeOne() {
    return std::make_shared<Class>();
}

// Names are matched exactly, upper and lower case included, and Make refuses a class that isn't
// listed. The keys are views of literals, which last as long as the program.
const std::map<std::u16string_view, Maker>& Classes() {
    static const std::map<std::u16string_view, Maker> classes = {
        {u"", MakeOne<Window>},
        {u"#32770", MakeOne<Window>},  // a dialog
        {u"STATIC", MakeOne<Static>},
        {u"BUTTON", MakeOne<Button>},
        {u"EDIT", MakeOne<Edit>},
        {u"COMBOBOX", MakeOne<ComboBox>},
        {u"SysTreeView32", MakeOne<TreeView>},
        {u"SysDateTimePick32", MakeOne<DatePicker>},
        {u"SysIPAddress32", MakeOne<AddressBox>},
        {u"SysTabControl32", MakeOne<TabControl>},
        {u"ToolbarWindow32", MakeOne<Toolbar>},
        {u"msctls_statusbar32", MakeOne<StatusBar>},
        {u"msctls_progress32", MakeOne<ProgressBar>},
        {u"Splitter", MakeOne<Splitter>},
        {u"ScrollView", MakeOne<ScrollView>},
        {u"ControlHost", MakeOne<ControlHost>},
    };
    return classes;
}

uint64_t KeyOf(HWND window) {
    return static_cast<uint64_t>(window);
}

// The procedure behind each handle that Make creates. It looks the window up for every message, so
// one that comes after Forget gives 0, and `found` keeps the object until Send returns, even if
// the handler destroys the window.
LRESULT SendToWindow(HWND target, uint32_t message, WPARAM wParam, LPARAM lParam) {
    const std::shared_ptr<Window> found = Desktop::OfThread().Find(target);
    return found ? found->Send(message, wParam, lParam) : 0;
}

}  // namespace

std::shared_ptr<Window> Find(HWND window) {
    return Desktop::OfThread().Find(window);
}

// The thread owns its Desktop, made at the first call. The cast relies on nothing else being put
// into thread.windows.
Desktop& Desktop::OfThread() {
    threads::Thread& thread = threads::CurrentThread();
    if (!thread.windows) thread.windows = std::make_unique<Desktop>();
    return static_cast<Desktop&>(*thread.windows);
}

Desktop::Desktop()
    : plainScreen_(std::make_unique<PlainScreen>()),
      screen_(plainScreen_.get()),
      inbox_(CreateMessageWindow([this](HWND, uint32_t message, WPARAM, LPARAM) {
          if (message != WM_APP || posted_.empty()) return 0;
          // Taken out before it runs, as it may post others or let further messages be handled,
          // and each of those must find its own entry in front.
          const std::function<void()> act = std::move(posted_.front());
          posted_.pop_front();
          act();
          return 0;
      })) {}

Desktop::~Desktop() = default;

// A new screen has been shown none of the windows yet, so all are touched for the next
// BeforeSleep.
void Desktop::SetScreen(Screen* screen) {
    screen_ = screen ? screen : plainScreen_.get();
    for (const auto& [handle, window] : windows_)
        Touch(*window);
}

std::shared_ptr<Window> Desktop::Make(const NewWindow& wanted) {
    const std::shared_ptr<Window> parent = Find(wanted.parent);
    // No parent wanted: a top-level window. A parent that was wanted but isn't found, or has begun
    // to end, makes none.
    if (parent ? parent->isEnding_ : wanted.parent != HWND::None) return nullptr;
    const auto maker = Classes().find(wanted.windowClass);
    if (maker == Classes().end()) return nullptr;

    // An edit field directly inside an address box gets a class of its own; without a parent the
    // cast gives null and the table decides.
    const bool isField = wanted.windowClass == u"EDIT" && dynamic_cast<AddressBox*>(parent.get());
    const std::shared_ptr<Window> made = isField ? std::make_shared<AddressField>() : maker->second();
    made->desktop_ = this;
    made->class_ = wanted.windowClass;
    made->id_ = wanted.id;
    made->place_ = wanted.place;
    // Asked before style_, exStyle_ and text_ are set, so the height can't depend on what is
    // wanted there.
    if (made->place_.height == 0) made->place_.height = made->GetOwnHeight();
    made->style_ = wanted.style;
    made->exStyle_ = wanted.exStyle;
    made->text_ = wanted.text;
    made->handle_ = CreateMessageWindow(SendToWindow);
    // Parent and child point at each other without owning; windows_ owns both, and Forget has to
    // undo both directions.
    made->parent_ = parent.get();
    if (parent) parent->children_.push_back(made.get());
    windows_.emplace(KeyOf(made->handle_), made);
    // Only now, as Touch and Invalidate list the window by its handle.
    Touch(*made);
    Invalidate(*made);
    return made;
}

HWND Desktop::Begin(Window& made, uint32_t message) {
    // The first message may destroy the window. Forget then sets handle_ to None, and `held` keeps
    // the object there to read it from.
    const std::shared_ptr<Window> held = made.shared_from_this();
    made.Send(message);
    return made.handle_;
}

std::shared_ptr<Window> Desktop::Find(HWND window) const {
    const auto found = windows_.find(KeyOf(window));
    return found == windows_.end() ? nullptr : found->second;
}

// ---- focus

void Desktop::SetFocus(HWND window) {
    if (focus_ == window) return;
    // None is a valid wish, but an unknown window or one that is ending is refused and the focus
    // stays.
    if (const auto wanted = Find(window); wanted ? wanted->IsEnding() : window != HWND::None) return;
    // Changed before anybody is told, so that handlers asking for the focus get the new one, and a
    // nested SetFocus can be noticed below.
    const HWND before = std::exchange(focus_, window);
    // toldOfFocus_ is emptied before the message, so a nested call can't send WM_KILLFOCUS twice.
    // Example: the focus goes from A to B, and A's handler moves it to C. The inner call tells C;
    // the outer one finds C in focus_ and stops, so B hears nothing.
    if (toldOfFocus_ != HWND::None && toldOfFocus_ != window) {
        SendMessage(std::exchange(toldOfFocus_, HWND::None), WM_KILLFOCUS, KeyOf(window), 0);
        if (focus_ != window) return;  // that has moved it on
    }
    // A handler may have moved the focus away and back again; the inner call has told the window
    // then, and it isn't told twice.
    if (window == HWND::None || toldOfFocus_ == window) return;
    toldOfFocus_ = window;
    SendMessage(window, WM_SETFOCUS, KeyOf(before), 0);
}

// What is hidden or disabled keeps the focus until the next message, as it may be shown again at once.
void Desktop::KeepFocusUsable() {
    const std::shared_ptr<Window> focused = Find(focus_);
    if (!focused || focused->IsUsable()) return;
    Window* usable = focused->parent_;
    // Climbs to the nearest parent that is usable; with none up to the top, nothing has the focus.
    while (usable && !usable->IsUsable())
        usable = usable->parent_;
    SetFocus(usable ? usable->handle_ : HWND::None);
}

void Desktop::MakeActive(HWND topLevel) {
    const std::shared_ptr<Window> focused = Find(focus_);
    const std::shared_ptr<Window> active = Find(topLevel);
    // The focus is already inside the window being activated, and stays where it is.
    if (focused && active && active->Contains(*focused)) return;
    // Remembers the focus under the top-level window it is leaving, for when that one becomes
    // active again.
    for (const Window* top = focused.get(); top; top = top->parent_)
        if (!top->parent_) lastFocus_[top->handle_] = focus_;
    if (!active) return SetFocus(HWND::None);
    // A window that was never left gets None here. Forget erases entries by top-level window only,
    // so the remembered one may be gone; Find tells, and a tab item is taken instead.
    const HWND last = lastFocus_[topLevel];
    SetFocus(Find(last) ? last : GetNextDlgTabItem(topLevel, HWND::None, false));
}

// Collects the handles first, as a handler may destroy windows and so break the chain of parents.
// All are given the same topic, the first that isn't 0 from the focus upwards: with 0 for a field
// and 120 for its dialog, the field too gets 120. The first answer other than 0 ends it.
void Desktop::AskForHelp(Window& focused) {
    std::vector<HWND> upwards;
    uint32_t topic = 0;
    for (const Window* window = &focused; window; window = window->parent_) {
        upwards.push_back(window->handle_);
        if (topic == 0) topic = window->helpId_;
    }
    for (const HWND window : upwards)
        if (SendMessage(window, WM_HELP, 0, topic) != 0) return;
}

// ---- input

std::shared_ptr<InputEvent> Desktop::NewInput() {
    const auto input = std::make_shared<InputEvent>();
    input->number = threads::NextArrival();
    input_.push_back(input);
    return input;
}

// Which window is active still counts afterwards.
void Desktop::BlockInput(bool block) {
    // Counted, so blocks can be nested and only the last one lifted lets input through. Forgetting
    // the pressed keys makes TakeKey drop the release of a key that went down before.
    blocks_ += block ? 1 : -1;
    pressed_.clear();
    std::erase_if(input_, [](const auto& input) { return !std::holds_alternative<Activation>(input->what); });
}

void Desktop::Activate(HWND topLevel) {
    if (blocks_ > 0) input_.clear();  // of several the last
    NewInput()->what = Activation{topLevel};
}

void Desktop::Append(KeyPress key) {
    // Touched even if the key is then dropped: the widget may have changed already, and must be
    // put right.
    if (const auto focused = Find(focus_)) Touch(*focused);
    if (blocks_ == 0) NewInput()->what = std::move(key);
}

void Desktop::Append(MouseEvent event) {
    // A mouse that goes on moving needs only its last position.
    if (event.message == WM_MOUSEMOVE && !input_.empty())
        if (auto* const last = std::get_if<MouseEvent>(&input_.back()->what))
            if (last->message == WM_MOUSEMOVE && last->window == event.window) {
                *last = event;
                // The entry keeps its first number, so replacing the position doesn't put the move
                // behind an `end` it came before.
                return;
            }
    if (const auto under = Find(event.window)) Touch(*under);
    if (blocks_ == 0) NewInput()->what = event;
}

void Desktop::Append(HWND window, std::function<void()> act) {
    if (const auto target = Find(window)) Touch(*target);
    if (blocks_ == 0) NewInput()->what = UserAction{window, std::move(act)};
}

void Desktop::Post(std::function<void()> act) {
    posted_.push_back(std::move(act));
    PostMessage(inbox_, WM_APP, 0, 0);
}

bool Desktop::TakeInput(MSG& message, uint64_t end) {
    // blocks_ is looked at again in each round, since MakeActive sends messages whose handlers may
    // open something modal.
    while (blocks_ == 0 && !input_.empty() && input_.front()->number < end) {
        const std::shared_ptr<InputEvent> next = input_.front();
        input_.pop_front();
        // Cleared in each round, as a key or mouse event that leads nowhere may have filled in
        // part of it.
        message = {};
        // Dispatch reads the event from here, long after it has left input_.
        message.input = next;
        if (const auto* const activation = std::get_if<Activation>(&next->what)) {
            MakeActive(activation->topLevel);  // at once, as no wait may drop it
            continue;
        }
        if (auto* const action = std::get_if<UserAction>(&next->what)) {
            message.window = action->window;
            message.message = kUserAction;
            return true;
        }
        auto* const key = std::get_if<KeyPress>(&next->what);
        if (key ? TakeKey(*key, message) : TakeMouse(std::get<MouseEvent>(next->what), message)) return true;
    }
    return false;
}

bool Desktop::TakeKey(const KeyPress& key, MSG& message) {
    // Noted even if the key finds no window, so that IsKeyPressed knows the modifiers.
    lastKey_ = key;
    message.window = focus_;
    if (key.key == 0) {  // text: a character each
        if (key.text.empty()) return false;
        message.message = WM_CHAR;
        message.wParam = key.text.front();
        // "ab" gives WM_CHAR for a now, while "b" goes back to the front under the same number:
        // still before later input, and before the same `end`. Its window is chosen when its turn
        // comes.
        if (key.text.size() > 1) {
            KeyPress rest = key;
            rest.text.erase(0, 1);
            const auto input = std::make_shared<InputEvent>();
            *input = {message.input->number, std::move(rest)};
            input_.push_front(input);
        }
        return focus_ != HWND::None;
    }
    message.message = key.isDown ? WM_KEYDOWN : WM_KEYUP;
    message.wParam = key.key;
    if (key.isDown) return focus_ != HWND::None;
    // Only to the window that got the press: it may have moved the focus.
    const auto pressed = pressed_.extract(key.key);
    // The press is forgotten even if its release is dropped. Dispatch is what notes presses, so
    // one that a hook has set to 0 isn't noted.
    return !pressed.empty() && pressed.mapped() == focus_;
}

bool Desktop::TakeMouse(const MouseEvent& event, MSG& message) {
    const std::shared_ptr<Window> hit = Find(event.window);
    if (!hit) return false;
    const Point corner = hit->GetScreenRect().TopLeft();
    // The position comes relative to the window that was hit: a corner at 100, 50 and a position
    // of 5, 7 give 105, 57 on the screen. Whichever parent gets the message, its own coordinates
    // are worked out from that.
    cursorPosition_ = {corner.x + event.position.x, corner.y + event.position.y};
    Window* under = hit.get();
    // Transparent and disabled windows let the mouse through to their parent. The climb ends at
    // the top-level window, and if that is disabled the event is dropped below.
    while (under->parent_ && (under->IsTransparent() || under->HasStyle(WS_DISABLED)))
        under = under->parent_;
    if (!under->IsUsable()) return false;
    const Point inside = ::ScreenToClient(under->handle_, cursorPosition_);
    message.window = under->handle_;
    message.message = event.message;
    // Widened with its sign, so that turning the wheel back stays negative for a handler that
    // casts it back.
    message.wParam = static_cast<WPARAM>(static_cast<intptr_t>(event.wheel));
    message.lParam = MakeLong(static_cast<uint32_t>(inside.x), static_cast<uint32_t>(inside.y));
    return true;
}

// Knows the three modifiers only, as they were with the last key taken out; other keys count as
// not pressed.
bool Desktop::IsKeyPressed(uint32_t key) const {
    return (key == VK_SHIFT && lastKey_.shift) || (key == VK_CONTROL && lastKey_.control) ||
           (key == VK_MENU && lastKey_.alt);
}

// ---- painting and timers

void Desktop::Invalidate(Window& window) {
    // Also noted for a hidden window, which isn't listed: Reveal lists it once it can be seen.
    // isInvalidListed_ keeps a window from being listed twice.
    window.isInvalid_ = true;
    if (window.isInvalidListed_ || !window.IsVisible()) return;
    window.isInvalidListed_ = true;
    invalid_.emplace(threads::NextArrival(), window.handle_);
}

void Desktop::InvalidateAll() {
    for (const auto& [handle, window] : windows_) {
        Invalidate(*window);
        Touch(*window);
    }
}

bool Desktop::TakePaint(MSG& message, uint64_t end) {
    while (!invalid_.empty() && invalid_.begin()->first < end) {
        const HWND handle = invalid_.extract(invalid_.begin()).mapped();
        const std::shared_ptr<Window> window = Find(handle);
        // Forget leaves handles in invalid_, so they are skipped here.
        if (!window) continue;
        // Reset before the checks, or a window skipped now could never be listed again. A hidden
        // one keeps isInvalid_ for Reveal.
        window->isInvalidListed_ = false;
        if (!window->isInvalid_ || !window->IsVisible()) continue;
        message = {handle, WM_PAINT};
        return true;
    }
    return false;
}

// Dispatches directly, so the hooks don't see these messages.
void Desktop::PaintAll() {
    const uint64_t end = GetQueueEnd();  // who invalidates itself while being painted has its next turn later
    for (MSG message; TakePaint(message, end);)
        Dispatch(message);
}

void Desktop::SetTimer(HWND window, uint32_t id, uint32_t milliseconds) {
    if (!Find(window)) return;
    // A timer with the same window and id is replaced, and its time starts anew.
    KillTimer(window, id);
    timers_.push_back({window, id, milliseconds, clock_->GetTickCount() + milliseconds, 0});
}

void Desktop::KillTimer(HWND window, uint32_t id) {
    std::erase_if(timers_, [&](const Timer& timer) { return timer.window == window && timer.id == id; });
}

void Desktop::NoteDueTimers() {
    if (timers_.empty()) return;
    const uint32_t now = clock_->GetTickCount();
    // The difference is taken as signed, so it survives the wrapping of the tick count: with due
    // at 0x10, a now of 0xFFFFFFF5 gives -27, not yet due, and 0x14 gives 4, due. The 1 added
    // keeps waitsSince from being 0; TakeTimer compares with <= to match: arrival 7 is stored as 8
    // and passes an `end` of 8, just as 7 < 8 does elsewhere.
    for (Timer& timer : timers_)
        if (timer.waitsSince == 0 && static_cast<int32_t>(now - timer.due) >= 0)
            timer.waitsSince = threads::NextArrival() + 1;
}

bool Desktop::TakeTimer(MSG& message, uint64_t end) {
    const auto waiting = std::ranges::find_if(
        timers_, [&](const Timer& timer) { return timer.waitsSince != 0 && timer.waitsSince <= end; });
    if (waiting == timers_.end()) return false;
    waiting->waitsSince = 0;
    // Counted from now, so missed turns aren't made up for: a timer of 100 ms due at 1000 and
    // taken at 1350 comes once, and next at 1450.
    waiting->due = clock_->GetTickCount() + waiting->period;
    message = {waiting->window, WM_TIMER, waiting->id};
    // Must come after the message is filled in, as `waiting` points to another timer from here on.
    std::rotate(waiting, waiting + 1, timers_.end());  // the others have their turn first
    return true;
}

threads::Deadline Desktop::GetNextTimer() {
    threads::Deadline next;
    const uint32_t now = clock_->GetTickCount();
    for (const Timer& timer : timers_) {
        // An overdue timer has 0 left instead of a negative time, which would become a huge wait
        // as unsigned.
        const auto left = std::max(static_cast<int32_t>(timer.due - now), 0);
        const threads::Deadline due = threads::DeadlineIn(static_cast<uint32_t>(left));
        if (!next || *due < *next) next = due;
    }
    return next;
}

// ---- the queue

bool Desktop::HasMessage() {
    NoteDueTimers();
    // May be true although Take then finds nothing, as invalid_ can hold windows that are gone or
    // hidden, and input can lead nowhere.
    return (blocks_ == 0 && !input_.empty()) || !invalid_.empty() ||
           std::ranges::any_of(timers_, [](const Timer& timer) { return timer.waitsSince != 0; });
}

bool Desktop::Take(MSG& message, uint64_t end) {
    // Before input is taken, as keys go to focus_.
    KeepFocusUsable();
    NoteDueTimers();
    if (!TakeInput(message, end) && !TakePaint(message, end) && !TakeTimer(message, end)) return false;
    Filter(message);
    return true;
}

void Desktop::Filter(MSG& message) {
    // The copy also keeps a hook's function alive while it runs. One removed by an earlier hook is
    // skipped, and one added now waits for the next message.
    const auto hooks = hooks_;  // one may remove itself or another
    for (const auto& hook : hooks)
        if (std::ranges::find(hooks_, hook) != hooks_.end()) (*hook)(message);
}

LRESULT Desktop::Dispatch(const MSG& message) {
    if (message.message == 0) return 0;
    if (message.message == kUserAction) {
        const UserAction& action = std::get<UserAction>(message.input->what);
        const std::shared_ptr<Window> target = Find(action.window);
        // Asked now and not when it was appended, as messages in between may have disabled or
        // destroyed the window.
        if (target && target->IsUsable()) action.act();
        return 0;
    }
    if (message.message == WM_PAINT) {
        if (const auto window = Find(message.window)) window->Paint();
        return 0;
    }
    // Only for keys of the user: a WM_KEYDOWN without input notes no press and makes no
    // characters.
    if (message.input && message.message == WM_KEYDOWN) {
        const KeyPress& key = std::get<KeyPress>(message.input->what);
        pressed_[key.key] = message.window;
        // The text follows as an event with key 0, in front of all other input. It is queued
        // before WM_KEYDOWN is sent, so a handler that moves the focus moves the characters too,
        // and one that blocks input drops them.
        if (!key.text.empty() && !key.control && !key.alt) {
            const auto input = std::make_shared<InputEvent>();
            *input = {message.input->number, KeyPress{0, key.text, true, key.shift}};
            input_.push_front(input);
        }
    }
    if (message.input && message.message == WM_MOUSEMOVE) {
        // Starts from the arrow each time, or the cursor wanted by the last window would stay.
        // Both handlers may call WantCursor before the screen is told.
        cursor_ = Cursor::Arrow;
        SendMessage(message.window, WM_SETCURSOR, 0, 0);
        SendMessage(message.window, WM_MOUSEMOVE, message.wParam, message.lParam);
        screen_->SetCursor(message.window, cursor_);
        return 0;
    }
    return SendMessage(message.window, message.message, message.wParam, message.lParam);
}

// False: the window is already ending, so a second call from one of its handlers does nothing.
// From the moment isEnding_ is set, Make gives it no children and SetFocus refuses it.
bool Desktop::PrepareDestroy(HWND handle) {
    const std::shared_ptr<Window> window = Find(handle);
    if (!window) return true;  // one for messages only
    if (std::exchange(window->isEnding_, true)) return false;

    // The focus leaves before WM_DESTROY, while the windows can still handle WM_KILLFOCUS.
    const std::shared_ptr<Window> focused = Find(focus_);
    if (focused && window->Contains(*focused))
        SetFocus(window->parent_ && !window->parent_->IsEnding() ? window->parent_->handle_ : HWND::None);
    window->Send(WM_DESTROY);
    // Handlers may destroy some of them, or make others.
    for (;;) {
        // Searched afresh each round, as children_ may have changed. Those already ending are
        // passed over, or the loop would meet them forever.
        const auto child = std::ranges::find(window->children_, false, &Window::isEnding_);
        if (child == window->children_.end()) break;
        DestroyWindow((*child)->handle_);
    }
    return true;
}

// Cuts all ties of a window that has ended; the object itself lives on while others hold it. Its
// handle may stay in invalid_, touched_ and as a value in lastFocus_, whose readers ask Find
// first.
void Desktop::Forget(HWND handle) {
    const auto found = windows_.find(KeyOf(handle));
    if (found == windows_.end()) return;
    const std::shared_ptr<Window> window = std::move(found->second);
    windows_.erase(found);
    std::erase_if(timers_, [&](const Timer& timer) { return timer.window == handle; });
    lastFocus_.erase(handle);
    if (focus_ == handle) focus_ = HWND::None;
    if (toldOfFocus_ == handle) toldOfFocus_ = HWND::None;
    if (window->parent_) std::erase(window->parent_->children_, window.get());
    for (Window* const child : window->children_)  // whose own end is under way
        child->parent_ = nullptr;
    window->children_.clear();
    window->parent_ = nullptr;
    window->DetachMaps();
    window->handle_ = HWND::None;
    window->desktop_ = nullptr;
    screen_->Drop(handle);
}

// ---- the screen

void Desktop::Touch(Window& window) {
    // isTouched_ says that the screen is behind, isTouchedListed_ that the handle is in touched_.
    // They part when a window below a hidden parent is passed over: it stays touched, but is no
    // longer listed.
    window.isTouched_ = true;
    if (window.isTouchedListed_) return;
    window.isTouchedListed_ = true;
    touched_.push_back(window.handle_);
}

void Desktop::Reveal(Window& window) {
    if (window.isTouched_) Touch(window);  // also one that was hidden meanwhile
    if (!window.HasStyle(WS_VISIBLE)) return;
    if (window.isInvalid_) Invalidate(window);
    for (Window* const child : window.children_)
        Reveal(*child);
}

void Desktop::Update(Window& window) {
    // Below a hidden parent the mark stays, and Reveal lists the window again.
    if (!window.isTouched_ || (window.parent_ && !window.parent_->IsVisible())) return;
    // The parent first, so that it is shown before what lies in it.
    if (window.parent_) Update(*window.parent_);
    // Before Show, so that a Touch during it isn't lost.
    window.isTouched_ = false;
    screen_->Show(window);
}

// Lets the screen keep up during long work, at most every 10 ms. BeforeSleep sets lastSleep_, so a
// real sleep counts as well.
void Desktop::KeepUp() {
    constexpr std::chrono::milliseconds kLongest(10);
    threads::Sleeper* const sleeper = screen_->GetSleeper();
    const auto now = std::chrono::steady_clock::now();
    if (!sleeper || now - lastSleep_ < kLongest) return;
    BeforeSleep();
    sleeper->Sleep(now);
}

void Desktop::BeforeSleep() {
    lastSleep_ = std::chrono::steady_clock::now();
    // Windows touched while these are shown go into the new list, for the next time.
    std::vector<HWND> touched = std::exchange(touched_, {});
    std::ranges::sort(touched);  // parents are older than their children
    for (const HWND handle : touched) {
        const std::shared_ptr<Window> window = Find(handle);
        if (!window) continue;
        window->isTouchedListed_ = false;
        Update(*window);
    }
    if (!touched.empty() || shownFocus_ != focus_) screen_->ShowFocus(focus_);
    shownFocus_ = focus_;
}

bool Desktop::Idle() {
    if (!user_) return false;
    const std::function<bool()> next = user_;  // it may end meanwhile
    return next();
}

}  // namespace window
