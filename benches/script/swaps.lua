local list = {}
for i = 1, 1000 do list[i] = i end
for round = 1, 10000 do
    for i = 1, 500 do
        local held = list[i]
        list[i] = list[1001 - i]
        list[1001 - i] = held
    end
    for i = 2, 1000 do list[i - 1] = list[i] end
    list[1000] = round
end
print(list[1], list[500])
