local first = { name = "first", next = nil, visits = 0 }
local second = { name = "second", next = first, visits = 0 }
first.next = { name = "third", next = second, visits = 0 }
local reader = { at = first, seen = "" }
for i = 1, 8000000 do
    local place = reader.at.next
    place.visits = place.visits + 1
    reader.seen = place.name
    reader.at = place
end
print(first.visits, second.visits)
