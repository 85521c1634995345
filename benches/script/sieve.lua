local limit = 5000000
local composite = {}
for i = 0, limit do composite[i] = false end
local count = 0
for i = 2, limit do
    if not composite[i] then
        count = count + 1
        for k = i * i, limit, i do composite[k] = true end
    end
end
print(count)
