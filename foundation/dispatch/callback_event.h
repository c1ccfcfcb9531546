#pragma once

#include <QEvent>
#include <functional>
#include <utility>

namespace xQt {

/// A call that travels through Qt's event queue to a `Receiver`.
template <class Receiver>
class callback_event : public QEvent {
public:
    static constexpr auto kind = static_cast<QEvent::Type>(2000);

    explicit callback_event(std::function<void(Receiver*)> call) : QEvent(kind), m_call(std::move(call)) {}
    void run(Receiver* receiver) const { m_call(receiver); }

private:
    std::function<void(Receiver*)> m_call;
};

/// Lets a QObject class run the calls sent to it.
template <class Receiver, class Base>
class callback_respondable : public Base {
protected:
    void customEvent(QEvent* event) override {
        if (event->type() == callback_event<Receiver>::kind)
            static_cast<callback_event<Receiver>*>(event)->run(static_cast<Receiver*>(this));
        else
            Base::customEvent(event);
    }
};

}  // namespace xQt
