-- A Lua program collects pieces and joins them once; appending piece by piece would copy the text each time.
local pieces = {}
local length = 0
for i = 1, 1000000 do
    pieces[#pieces + 1] = i % 10
    local label = "value=" .. i
    length = length + #label
end
local text = table.concat(pieces)
print(#text + length)
