// A list of guests that are called in turn and may come and go meanwhile.
#pragma once

#include <algorithm>
#include <vector>

template <typename Client>
class AM_ClientList {
public:
    // Each client is listed once.
    void add(Client& client) {
        if (std::ranges::find(clients_, &client) == clients_.end())
            clients_.push_back(&client);
    }

    // It isn't called again, not even by a walk that is under way: it may be about to be deleted.
    void remove(Client& client) { std::ranges::replace(clients_, &client, nullptr); }

    template <typename Function>
    void forEach(Function function) {
        std::erase(clients_, nullptr);
        // By index, because the list may grow.
        for (size_t index = 0; index < clients_.size(); ++index) {
            if (Client* client = clients_[index])
                function(*client);
        }
    }

private:
    std::vector<Client*> clients_;
};
