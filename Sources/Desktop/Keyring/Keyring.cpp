#include "Desktop/Keyring/Keyring.h"

#include <fmt/format.h>
#include <libsecret/secret.h>

#include <utility>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "System/Library.h"

namespace Desktop {
namespace {

constexpr double moment = 3;  // seconds for an answer where the person is not asked

#define SECRET_FUNCTION(name) \
  decltype(secret_##name)* const name = library.get<decltype(secret_##name)>("secret_" #name)

struct Secrets {
  const System::Library library{"libsecret-1.so.0"};
  SECRET_FUNCTION(service_get_type);
  SECRET_FUNCTION(service_open_sync);
  SECRET_FUNCTION(service_search_sync);
  SECRET_FUNCTION(service_unlock);
  SECRET_FUNCTION(service_unlock_finish);
  SECRET_FUNCTION(collection_for_alias_sync);
  SECRET_FUNCTION(collection_create_sync);
  SECRET_FUNCTION(collection_get_locked);
  SECRET_FUNCTION(item_create_sync);
  SECRET_FUNCTION(item_delete_sync);
  SECRET_FUNCTION(item_get_locked);
  SECRET_FUNCTION(item_get_modified);
  SECRET_FUNCTION(item_get_secret);
  SECRET_FUNCTION(item_set_secret_sync);
  SECRET_FUNCTION(value_get);
  SECRET_FUNCTION(value_new);
  SECRET_FUNCTION(value_unref);
};

#undef SECRET_FUNCTION

const Secrets& library() {
  static const Secrets loaded;
  return loaded;
}

struct Unref {
  void operator()(void* object) const { g_object_unref(object); }
  void operator()(GHashTable* table) const { g_hash_table_unref(table); }
  void operator()(GMainContext* context) const { g_main_context_unref(context); }
  void operator()(SecretValue* value) const { library().value_unref(value); }
};
template <class T>
using Owned = std::unique_ptr<T, Unref>;

/// What the library hears of the bus on this thread goes here, and with it.
class Context {
 public:
  Context() { g_main_context_push_thread_default(context_.get()); }
  ~Context() {
    // What the bus's proxies leave is given back by what they still have to say here.
    while (g_main_context_iteration(context_.get(), false)) continue;
    g_main_context_pop_thread_default(context_.get());
  }
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;

  /// Waits for the next news, or until it is woken.
  void hear() const { g_main_context_iteration(context_.get(), true); }
  void wake() const { g_main_context_wakeup(context_.get()); }

 private:
  const Owned<GMainContext> context_{g_main_context_new()};
};

/// The keyring for one operation. What it asks ends when the person takes too long.
class Session {
 public:
  Session(const Keyring::Attributes& attributes, double patience)
      : patience_(patience), attributes_(g_hash_table_new_full(g_str_hash, g_str_equal, g_free, g_free)) {
    for (const auto& [name, value] : attributes) {
      g_hash_table_insert(attributes_.get(), g_strdup(name.c_str()), g_strdup(value.c_str()));
    }
    // The library's own connection would end the process with the bus.
    const Owned<GDBusConnection> bus(
        asked<GDBusConnection>([&](GError** error) { return g_bus_get_sync(G_BUS_TYPE_SESSION, stop_.get(), error); }));
    g_dbus_connection_set_exit_on_close(bus.get(), false);
    service_.reset(asked<SecretService>([&](GError** error) {
      return library().service_open_sync(library().service_get_type(), nullptr, SECRET_SERVICE_OPEN_SESSION,
                                         stop_.get(), error);
    }));
  }

  /// The one item with the attributes, opened; null when there is none.
  Owned<SecretItem> item() {
    std::vector<Owned<SecretItem>> found = search();
    // A locked keyring need not tell what is in it, and gives no values.
    if (found.empty() ? open(false) : openItem(found.front().get())) found = search();
    if (found.size() > 1) throw KeyringError("the desktop's keyring has several items there");
    if (found.empty()) return nullptr;
    if (library().item_get_locked(found.front().get())) locked();
    return std::move(found.front());
  }

  void create(const std::string& label, const std::string& value) {
    open(true);
    const Owned<SecretValue> secret = valueOf(value);
    const Owned<SecretItem> made(asked<SecretItem>([&](GError** error) {
      return library().item_create_sync(keyring_.get(), nullptr, attributes_.get(), label.c_str(), secret.get(),
                                        SECRET_ITEM_CREATE_NONE, stop_.get(), error);
    }));
  }
  void change(SecretItem* item, const std::string& value) {
    const Owned<SecretValue> secret = valueOf(value);
    check([&](GError** error) { return library().item_set_secret_sync(item, secret.get(), stop_.get(), error); });
  }
  void remove(SecretItem* item) {
    check([&](GError** error) { return library().item_delete_sync(item, stop_.get(), error); });
  }

 private:
  [[noreturn]] static void locked() { throw KeyringError("the desktop's keyring is locked"); }

  static Owned<SecretValue> valueOf(const std::string& value) {
    return Owned<SecretValue>(library().value_new(value.data(), static_cast<gssize>(value.size()), "text/plain"));
  }

  /// Throws when the call has left an error.
  template <class Call>
  auto answer(Call call) {
    GError* error = nullptr;
    auto answer = call(&error);
    if (!error) return answer;
    const std::string why = g_cancellable_is_cancelled(stop_.get()) ? "it did not answer in time" : error->message;
    g_error_free(error);
    throw KeyringError("the desktop's keyring: " + why);
  }
  template <class T, class Call>
  T* asked(Call call) {
    T* object = answer(call);
    if (!object) throw KeyringError("the desktop's keyring gave no answer");
    return object;
  }
  template <class Call>
  void check(Call call) {
    if (!answer(call)) throw KeyringError("the desktop's keyring did not do it");
  }

  std::vector<Owned<SecretItem>> search() {
    GList* list = answer([&](GError** error) {
      const int flags = SECRET_SEARCH_ALL | SECRET_SEARCH_LOAD_SECRETS;
      return library().service_search_sync(service_.get(), nullptr, attributes_.get(),
                                           static_cast<SecretSearchFlags>(flags), stop_.get(), error);
    });
    std::vector<Owned<SecretItem>> items;
    for (GList* each = list; each; each = each->next) items.emplace_back(static_cast<SecretItem*>(each->data));
    g_list_free(list);
    return items;
  }

  /// Finds the keyring for new items, or makes one, and has it opened. Whether it was locked.
  bool open(bool make) {
    keyring_.reset(answer([&](GError** error) {
      return library().collection_for_alias_sync(service_.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE,
                                                 stop_.get(), error);
    }));
    if (!keyring_ && asksNobody_) throw KeyringError("the desktop has no keyring");
    if (!keyring_ && make) {
      keyring_.reset(asked<SecretCollection>([&](GError** error) {
        return library().collection_create_sync(service_.get(), "Default", SECRET_COLLECTION_DEFAULT,
                                                SECRET_COLLECTION_CREATE_NONE, stop_.get(), error);
      }));
    }
    if (!keyring_ || !library().collection_get_locked(keyring_.get())) return false;
    if (asksNobody_) locked();
    if (!unlock(keyring_.get())) locked();
    return true;
  }

  /// Whether it was locked, and the person has opened it.
  bool openItem(SecretItem* item) { return !asksNobody_ && library().item_get_locked(item) && unlock(item); }

  /// Asks the person. When they take too long, the library may never come back from this, so nobody waits for it then.
  bool unlock(void* what) {
    struct Opening {
      ~Opening() { g_clear_error(&error); }
      bool isOver = false;
      int count = 0;
      GError* error = nullptr;
    };
    const auto opening = std::make_shared<Opening>();
    const GAsyncReadyCallback end = [](GObject* service, GAsyncResult* result, void* data) {
      const std::unique_ptr<std::shared_ptr<Opening>> its(static_cast<std::shared_ptr<Opening>*>(data));
      Opening& now = **its;
      now.count =
          library().service_unlock_finish(reinterpret_cast<SecretService*>(service), result, nullptr, &now.error);
      now.isOver = true;
    };
    GList one{.data = what, .next = nullptr, .prev = nullptr};
    library().service_unlock(service_.get(), &one, stop_.get(), end, new std::shared_ptr<Opening>(opening));
    while (!opening->isOver && !g_cancellable_is_cancelled(stop_.get())) context_.hear();
    return answer([&](GError** error) {
             *error = opening->isOver ? std::exchange(opening->error, nullptr)
                                      : g_error_new_literal(G_IO_ERROR, G_IO_ERROR_CANCELLED, "");
             return opening->count;
           }) > 0;
  }

  const Context context_;
  const double patience_;
  const bool asksNobody_ = patience_ == 0;
  const Owned<GHashTable> attributes_;
  const Owned<GCancellable> stop_{g_cancellable_new()};
  Owned<SecretService> service_;
  Owned<SecretCollection> keyring_;
  const Base::Task limit_{"keyring", [this] {
                            const double longest = asksNobody_ ? moment : patience_;
                            if (!Base::pause(Base::monotonicClock(), longest)) return;
                            g_cancellable_cancel(stop_.get());
                            context_.wake();
                          }};
};

class SecretKeyring : public Keyring {
 public:
  explicit SecretKeyring(double patience) : patience_(patience) {}

  bool has(const Attributes& attributes) override { return Session(attributes, patience_).item() != nullptr; }

  std::optional<Item> find(const Attributes& attributes) override {
    Session session(attributes, patience_);
    const Owned<SecretItem> item = session.item();
    if (!item) return std::nullopt;
    const Owned<SecretValue> secret(library().item_get_secret(item.get()));
    if (!secret) throw KeyringError("the desktop's keyring gave no value");
    gsize size = 0;
    const char* bytes = library().value_get(secret.get(), &size);
    return Item{std::string(bytes, size), fmt::format("{} {}", g_dbus_proxy_get_object_path(G_DBUS_PROXY(item.get())),
                                                      library().item_get_modified(item.get()))};
  }

  bool put(const Attributes& attributes, const std::string& label, const std::string& value, bool replace) override {
    Base::Monitor::Hold hold(writing_);
    Session session(attributes, patience_);
    const Owned<SecretItem> item = session.item();
    if (!item) {
      session.create(label, value);
    } else if (replace) {
      session.change(item.get(), value);
    }
    return !item || replace;
  }

  void remove(const Attributes& attributes) override {
    Session session(attributes, patience_);
    const Owned<SecretItem> item = session.item();
    if (item) session.remove(item.get());
  }

 private:
  const double patience_;
  Base::Monitor writing_;  // two that find nothing would both add an item
};

}  // namespace

std::unique_ptr<Keyring> makeKeyring(double patience) { return std::make_unique<SecretKeyring>(patience); }

}  // namespace Desktop
